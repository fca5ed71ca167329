#include "Fakes/QueueCompanion.h"

std::vector<std::pair<std::string, std::string>> QueueCompanion::headers() {
  return {{"X-Conv", "conversation"}, {"X-Phone", "phone"}};
}

QueueCompanion::QueueCompanion(Base::Path supportFolder, Base::Path home, const std::string& language)
    : settings(supportFolder / "approval-queue.json"),
      seat(home / "Library/Logs/queue-porch/host-ask.json"),
      server_([this](const WebServer::Request& request) { return answer(request); }) {
  if (const std::optional<std::string> there = Base::readFile(settings)) {
    const Base::JSON found = Base::JSON::parse(*there);
    const Base::JSON *url = found["url"], *key = found["key"];
    if (!url || *url != Base::JSON(nowhere) || !key || !key->string()) {
      throw std::runtime_error("The file " + settings.string() + " sets up another queue: move it away first.");
    }
    key_ = *key->string();
  } else {
    const Base::JSON own{
        {"number", "host-1"}, {"key", key_}, {"human", "person-1"}, {"url", nowhere}, {"language", language}};
    Base::writeFile(settings, own.encoded());
    isOwn_ = true;
  }
  announce(getpid());
}

QueueCompanion::~QueueCompanion() {
  if (Base::readFile(settings).value_or("").find(key_) == std::string::npos) return;  // somebody else's by now
  Base::removeFile(seat);
  if (isOwn_) Base::removeFile(settings);
}

void QueueCompanion::announce(int64_t pid) {
  std::string url = "http://127.0.0.1:" + std::to_string(server_.port());
  Base::writeFile(seat, Base::JSON{{"v", 1}, {"url", url}, {"pid", pid}}.encoded());
}

std::vector<QueueCompanion::Ask> QueueCompanion::asks() const {
  std::lock_guard hold(lock_);
  return asks_;
}

bool QueueCompanion::decide(const std::string& id, bool yes) {
  std::lock_guard hold(lock_);
  Ask* ask = find(id);
  if (!ask || ask->state != "waiting") return false;
  ask->state = yes ? "approved" : "rejected";
  return true;
}

void QueueCompanion::forget() {
  std::lock_guard hold(lock_);
  asks_.clear();
}

WebServer::Answer QueueCompanion::answer(const WebServer::Request& request) {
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

WebServer::Answer QueueCompanion::take(const Base::JSON& body) {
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

QueueCompanion::Ask* QueueCompanion::find(const std::string& id) {
  for (Ask& each : asks_) {
    if (each.id == id) return &each;
  }
  return nullptr;
}
