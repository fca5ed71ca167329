#pragma once

#include <sys/types.h>

#include <functional>
#include <memory>
#include <string>

#include "Base/Files/Files.h"
#include "Base/Threads/Task.h"

namespace System {

class Server;

/// Where programs of one user on one machine call each other: a socket in the folder that the machine keeps for the
/// running user. Each end looks at what program the other one is.
class LocalLine {
 public:
  struct Call {
    std::string method;  ///< a word
    std::string bytes;
    pid_t from = 0;  ///< the caller's process, for who answers
  };
  /// Runs on a thread of its own for each call, which is stopped when the caller is gone. What it throws ends the call.
  using Answer = std::function<std::string(const Call&)>;
  /// Whether a process of this user may be at the other end.
  using Trusts = std::function<bool(pid_t)>;
  using Log = std::function<void(const std::string& problem)>;

  /// Listens from now on, in the place of whoever did. Throws NetError. Goes on when its socket is lost, as where a
  /// backup takes the place of the folder.
  LocalLine(const std::string& name, Trusts trusts, Answer answer, Log log);
  /// Stops what is being answered.
  ~LocalLine();

  /// Waits for the answer, without a limit other than the stop of the running call. Throws NetError.
  static std::string call(const std::string& name, const Trusts& trusts, const Call& call);

 private:
  void stay(const Base::Path& place);

  const std::function<std::unique_ptr<Server>()> listen_;
  std::unique_ptr<Server> server_;
  Base::Task stays_;  // ends first
};

}  // namespace System
