#pragma once

#include <unistd.h>

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/JSON/JSON.h"
#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Threads/Monitor.h"
#include "Fakes/WebServer.h"

/// Stands for the approval queue's companion program: announces its seat to the host, takes asks there and answers them
/// as the test, or a person at the terminal, says. It writes the settings file that turns the queue on, where there is
/// none.
///
/// A host puts a step into the queue only when the agent's request names its conversation, see `headers`.
class QueueCompanion {
 public:
  struct Ask {
    std::string id, what, change, why;
    std::string state = "waiting";         ///< "approved", "rejected", "closed"
    bool reused = false;                   ///< answered with an earlier yes
    bool taken = false;                    ///< the host has read the answer
    std::optional<std::string> note = {};  ///< with which it was withdrawn
  };

  /// With these headers an agent's request belongs to a conversation.
  static std::vector<std::pair<std::string, std::string>> headers();

  /// `supportFolder` is plim's own in the user's home, `language` the person's. Throws when they have a queue of their
  /// own there.
  explicit QueueCompanion(Base::Path supportFolder, Base::Path home = Base::homeFolder(),
                          const std::string& language = "ko");
  ~QueueCompanion();

  void announce(int64_t pid);

  /// Oldest first.
  std::vector<Ask> asks() const;
  /// False when there is no such open ask.
  bool decide(const std::string& id, bool yes);
  /// As after a restart of the program.
  void forget();
  const WebServer& server() const { return server_; }

  std::function<void(const Ask&)> onAsk = [](const Ask&) {};  ///< set before the host asks
  const Base::Path settings;
  const Base::Path seat;

 private:
  /// The queue's service in its settings: nobody is there, so the seat is the only way.
  static constexpr const char* nowhere = "http://127.0.0.1:9";

  static WebServer::Answer json(int status, const Base::JSON& body) { return {status, body.encoded()}; }

  WebServer::Answer answer(const WebServer::Request& request);

  /// An ask that is sent again is the same one. With "reuse", a yes that the host has not read yet counts for it.
  WebServer::Answer take(const Base::JSON& body);

  Ask* find(const std::string& id);

  std::string key_ = Base::hex(Base::randomBytes(16));
  bool isOwn_ = false;  // the settings file
  mutable std::mutex lock_;
  std::vector<Ask> asks_;  // guarded by lock_
  WebServer server_;       // ends first
};
