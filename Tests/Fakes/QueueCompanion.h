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
/// as the test, or a person at the terminal, says. It writes the settings file that turns the queue on.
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
  static std::vector<std::pair<std::string, std::string>> headers() {
    return {{"X-Conv", "conversation"}, {"X-Phone", "phone"}};
  }

  /// `supportFolder` is plim's own in the user's home. Throws when the person has a queue of their own there.
  explicit QueueCompanion(Base::Path supportFolder, Base::Path home = Base::homeFolder())
      : settings(supportFolder / "approval-queue.json"),
        seat(home / "Library/Logs/queue-porch/host-ask.json"),
        server_([this](const WebServer::Request& request) { return answer(request); }) {
    const std::string there = Base::readFile(settings).value_or(nowhere);
    if (there.find(nowhere) == there.npos) {
      throw std::runtime_error("The file " + settings.string() + " sets up another queue: move it away first.");
    }
    const Base::JSON own{{"number", "host-1"}, {"key", key_}, {"human", "person-1"}, {"url", nowhere}};
    Base::writeFile(settings, own.encoded());
    announce(getpid());
  }
  ~QueueCompanion() {
    if (Base::readFile(settings).value_or("").find(key_) == std::string::npos) return;  // somebody else's by now
    Base::removeFile(seat);
    Base::removeFile(settings);
  }

  void announce(int64_t pid) {
    std::string url = "http://127.0.0.1:" + std::to_string(server_.port());
    Base::writeFile(seat, Base::JSON{{"v", 1}, {"url", url}, {"pid", pid}}.encoded());
  }

  /// Oldest first.
  std::vector<Ask> asks() const {
    std::lock_guard hold(lock_);
    return asks_;
  }
  /// False when there is no such open ask.
  bool decide(const std::string& id, bool yes) {
    std::lock_guard hold(lock_);
    Ask* ask = find(id);
    if (!ask || ask->state != "waiting") return false;
    ask->state = yes ? "approved" : "rejected";
    return true;
  }
  /// As after a restart of the program.
  void forget() {
    std::lock_guard hold(lock_);
    asks_.clear();
  }
  const WebServer& server() const { return server_; }

  std::function<void(const Ask&)> onAsk = [](const Ask&) {};  ///< set before the host asks
  const Base::Path settings;
  const Base::Path seat;

 private:
  /// The queue's service in its settings: nobody is there, so the seat is the only way.
  static constexpr const char* nowhere = "http://127.0.0.1:9";

  static WebServer::Answer json(int status, const Base::JSON& body) { return {status, body.encoded()}; }

  WebServer::Answer answer(const WebServer::Request& request) {
    auto authorization = request.headers.find("authorization");
    if (authorization == request.headers.end() || authorization->second != "Bearer " + key_) {
      return json(401, {{"error", "unauthorized"}});
    }
    if (request.method == "POST" && request.path == "/asks") return take(Base::JSON::parse(request.body));
    const std::string start = "/asks/", end = "/withdraw";
    if (!request.path.starts_with(start)) return json(404, {{"error", "not_found"}});
    std::string id = request.path.substr(start.size());
    bool withdraws = id.ends_with(end);
    if (withdraws) id.resize(id.size() - end.size());

    std::lock_guard hold(lock_);
    Ask* ask = find(id);
    if (!ask) return json(404, {{"error", "unknown_ask"}});
    if (withdraws) {
      ask->note = *Base::JSON::parse(request.body)["note"]->string();
      if (ask->state == "waiting") ask->state = "closed";
      return json(200, {{"ok", true}});
    }
    if (ask->state != "waiting") ask->taken = true;
    return json(200, {{"state", ask->state}, {"reused", ask->reused}});
  }

  /// An ask that is sent again is the same one. With "reuse", a yes that the host has not read yet counts for it.
  WebServer::Answer take(const Base::JSON& body) {
    auto text = [&](const char* name) { return *body[name]->string(); };
    Ask ask{text("id"), text("what"), text("change"), text("why")};
    bool isNew = false;
    {
      std::lock_guard hold(lock_);
      if (!find(ask.id)) {
        isNew = true;
        for (Ask& earlier : asks_) {
          bool same = earlier.what == ask.what && earlier.change == ask.change;
          if (!body["reuse"] || !same || earlier.state != "approved" || earlier.taken) continue;
          earlier.taken = ask.reused = true;
          ask.state = "approved";
          break;
        }
        asks_.push_back(ask);
      }
    }
    if (isNew) onAsk(ask);
    return json(202, {{"id", ask.id}});
  }

  Ask* find(const std::string& id) {
    for (Ask& each : asks_) {
      if (each.id == id) return &each;
    }
    return nullptr;
  }

  const std::string key_ = Base::hex(Base::randomBytes(16));
  mutable std::mutex lock_;
  std::vector<Ask> asks_;  // guarded by lock_
  WebServer server_;       // ends first
};
