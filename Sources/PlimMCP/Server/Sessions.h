#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimMCP/Server/Caller.h"

namespace PlimMCP {

/// The sessions of clients: by which name each was begun, and which agent works in it. Any thread may use it.
///
/// Some clients begin a session for each call. A new one goes on as the agent of the last with the same credential,
/// conversation and name, if that has ended, or made one call, which is answered, and no other since. Where there are
/// no sessions a process is one, and the next goes on once it has ended.
class Sessions {
 public:
  /// The id of a new session for a client of that name. Name and agent are part of it, so that they outlive the host.
  std::string begin(const Caller& caller, const std::optional<std::string>& name);
  /// The client will not use the caller's session again.
  void end(const Caller& caller);
  /// The name that began the caller's session. A caller without one has the name that all clients with its credential
  /// gave; where they differ nobody knows.
  std::optional<std::string> nameOf(const Caller& caller) const;

  /// A call of a tool that is under way.
  class Calling {
   public:
    Calling(Sessions& sessions, const Caller& caller);
    ~Calling();
    Calling(const Calling&) = delete;
    Calling& operator=(const Calling&) = delete;

    /// Stands for the agent that calls, and is the same in each of its sessions. Missing without a session, but for
    /// those beside the first of several processes that call under one name.
    const std::optional<std::string>& agent() const { return agent_; }

   private:
    Sessions& sessions_;
    std::optional<std::string> agent_;
  };

 private:
  struct Agent {
    std::string session;  ///< in which it works now
    int calls = 0;        ///< it made there
    int underWay = 0;
    bool hasEnded = false;
    pid_t process = 0;  ///< that called last

    bool rests() const;
  };

  void forgetOld() HOLDING(monitor_);
  std::optional<std::string> agentIn(const Caller& caller);

  mutable Base::Monitor monitor_;
  /// By credential, missing where they differ.
  std::map<std::string, std::optional<std::string>> names_ GUARDED_BY(monitor_);
  std::map<std::string, Agent> agents_ GUARDED_BY(monitor_);
  std::map<std::string, std::string> last_ GUARDED_BY(monitor_);  ///< the agent that called last, by what clients share
  std::map<std::string, std::vector<pid_t>> processes_ GUARDED_BY(monitor_);  ///< of agents without sessions, likewise
  std::set<std::string> new_ GUARDED_BY(monitor_);  ///< sessions that may go on as another's agent
};

}  // namespace PlimMCP
