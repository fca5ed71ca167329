#include "PlimBrowserEngine/Pipe/Connection.h"

#include <fcntl.h>
#include <unistd.h>

#include <charconv>

#include "PlimCore/Browser/BrowserErrors.h"
#include "System/Poll.h"

namespace PlimBrowserEngine {
namespace {

/// The number of a reply, which the browser writes first.
std::optional<int64_t> replyID(std::string_view message) {
  constexpr std::string_view head = "{\"id\":";
  if (!message.starts_with(head)) return std::nullopt;
  int64_t id = 0;
  const char* begin = message.data() + head.size();
  return std::from_chars(begin, message.data() + message.size(), id).ec == std::errc() ? std::optional(id)
                                                                                       : std::nullopt;
}

constexpr size_t longKept = 4 << 20;  // bytes of an answer whose room is kept for the next

/// What the browser itself does, also for a page that a dialog freezes.
bool needsNoPage(std::string_view method) {
  return method == "Page.handleJavaScriptDialog" || method == "Page.screencastFrameAck";
}

void makeNonBlocking(const Base::Descriptor& pipe) {
  fcntl(pipe.get(), F_SETFL, fcntl(pipe.get(), F_GETFL) | O_NONBLOCK);
}

}  // namespace

Connection::Connection(Base::Descriptor reading, Base::Descriptor writing, Listener listener)
    : reading_(std::move(reading)), listener_(std::move(listener)), pipe_(std::move(writing)) {
  makeNonBlocking(reading_);
  makeNonBlocking(pipe_);
  reader_ = Base::Task("plim.devtools", [this] { read(); });
}

void Connection::end() {
  reader_.stop();
  reader_.join();
}

bool Connection::open() const {
  Base::Monitor::Hold hold(monitor_);
  return !closed_;
}

class Connection::Sent {
 public:
  Sent(Connection& connection, Step step, const std::string& session, double seconds)
      : connection_(connection), method_(step.method), until_(Base::monotonicClock().now() + seconds) {
    if (!needsNoPage(method_)) waiting_->session = session;
    {
      Base::Monitor::Hold hold(connection.monitor_);
      if (connection.closed_) throw PlimCore::BrowserQuit();
      if (connection.frozen_.contains(session) && !needsNoPage(method_)) throw TabStopped();
      id_ = ++connection.last_;
      connection.waiting_[id_] = waiting_;
    }
    Base::JSON::Object message = {{"id", id_}, {"method", method_}, {"params", std::move(step.params)}};
    if (!session.empty()) message["sessionId"] = session;
    try {
      connection.send(Base::JSON(std::move(message)).encoded(), seconds);
    } catch (...) {
      forget();
      throw;
    }
  }
  ~Sent() { forget(); }
  Sent(const Sent&) = delete;
  Sent& operator=(const Sent&) = delete;

  Base::JSON answer();

 private:
  void forget() {
    Base::Monitor::Hold hold(connection_.monitor_);
    connection_.waiting_.erase(id_);
  }

  Connection& connection_;
  const std::string_view method_;
  const double until_;
  const std::shared_ptr<Waiting> waiting_ = std::make_shared<Waiting>();
  int64_t id_ = 0;
};

Base::JSON Connection::call(std::string_view method, Base::JSON::Object params, const std::string& session,
                            double seconds) {
  return Sent(*this, {method, std::move(params)}, session, seconds).answer();
}

void Connection::callAll(std::vector<Step> steps, const std::string& session, double seconds) {
  std::list<Sent> sent;
  for (Step& each : steps) sent.emplace_back(*this, std::move(each), session, seconds);
  for (Sent& each : sent) each.answer();
}

Base::JSON Connection::Sent::answer() {
  auto reply = waiting_->reply.wait(Base::monotonicClock(), until_);
  if (!reply) throw CallLate("the page did not answer in time (" + std::string(method_) + ")");
  if (const Lost* lost = std::get_if<Lost>(&*reply)) {
    if (*lost == Lost::stopped) throw TabStopped();
    if (*lost == Lost::gone) throw PageClosed();
    if (*lost == Lost::closed) throw PlimCore::BrowserQuit();
    throw CallRefused("the page is too large for " + std::string(method_));
  }
  const Base::JSON whole = Base::JSON::parse(std::get<std::string>(*reply));
  if (const Base::JSON* error = whole["error"]) {
    throw CallRefused(error->textAt("message").value_or("the browser refused " + std::string(method_)));
  }
  const Base::JSON* result = whole["result"];
  return result ? *result : Base::JSON();
}

void Connection::thaw(const std::string& session) {
  Base::Monitor::Hold hold(monitor_);
  frozen_.erase(session);
}

void Connection::freeze(const std::string& session) {
  Base::Monitor::Hold hold(monitor_);
  frozen_.insert(session);
  lose(session, Lost::stopped);
}

void Connection::lose(const std::string& session, Lost how) {
  for (auto& [id, each] : waiting_) {
    if (each->session == session) each->reply.settle(how);
  }
}

void Connection::send(std::string_view message, double seconds) {
  Base::Monitor::Hold hold(writing_);
  const System::Limit limit = {.clock = &Base::monotonicClock(),
                               .moment = Base::monotonicClock().now() + seconds,
                               .stop = std::stop_token()};  // a message that was begun is written whole
  std::string bytes(message);
  bytes += '\0';
  for (size_t sent = 0; sent < bytes.size();) {
    const int pipe = pipe_.get();
    const ssize_t count =
        pipe_ ? System::retried([&] { return write(pipe, bytes.data() + sent, bytes.size() - sent); }) : -1;
    if (count > 0) {
      sent += static_cast<size_t>(count);
      continue;
    }
    pollfd watched{.fd = pipe_.get(), .events = POLLOUT, .revents = 0};
    const bool full = pipe_ && errno == EAGAIN;
    if (full && System::waitFor({&watched, 1}, limit) == System::Woken::ready) continue;
    pipe_.close();  // half a message would spoil all that follow
    throw PlimCore::BrowserQuit();
  }
}

void Connection::read() {
  std::string bytes;
  size_t looked = 0;
  bool skipping = false;
  std::string chunk(1 << 18, '\0');
  while (true) {
    pollfd watched{.fd = reading_.get(), .events = POLLIN, .revents = 0};
    if (System::waitFor({&watched, 1}, {}) != System::Woken::ready) break;
    const ssize_t count = System::retried([&] { return ::read(reading_.get(), chunk.data(), chunk.size()); });
    if (count < 0 && errno == EAGAIN) continue;
    if (count <= 0) break;
    bytes.append(chunk, 0, static_cast<size_t>(count));
    size_t begin = 0;
    for (size_t end; (end = bytes.find('\0', std::max(begin, looked))) != std::string::npos; begin = end + 1) {
      if (!skipping) take(std::string_view(bytes).substr(begin, end - begin));
      skipping = false;
    }
    bytes.erase(0, begin);
    if (bytes.size() > Base::JSON::longest) {
      if (std::optional<int64_t> id = skipping ? std::nullopt : replyID(bytes)) settle(*id, Lost::tooLong);
      skipping = true;
    }
    if (skipping) bytes.clear();
    if (bytes.empty() && bytes.capacity() > longKept) bytes.shrink_to_fit();
    looked = bytes.size();
  }
  close();
}

void Connection::take(std::string_view message) {
  // Whoever waits for a reply reads it: a large one holds up nobody else.
  if (std::optional<int64_t> id = replyID(message)) return settle(*id, std::string(message));
  try {
    const Base::JSON event = Base::JSON::parse(message);
    const Base::JSON* params = event["params"];
    const Base::JSON& body = params ? *params : event;
    if (event.textAt("method") == "Target.detachedFromTarget") {
      Base::Monitor::Hold hold(monitor_);
      const std::string session = body.textAt("sessionId").value_or("");
      frozen_.erase(session);
      lose(session, Lost::gone);
    }
    listener_({event.textAt("method").value_or(""), event.textAt("sessionId").value_or(""), body.encoded(), body});
  } catch (const Base::JSONError&) {
    // Nothing of it can be told.
  }
}

void Connection::settle(int64_t id, std::variant<std::string, Lost> reply) {
  Base::Monitor::Hold hold(monitor_);
  if (auto found = waiting_.find(id); found != waiting_.end()) found->second->reply.settle(std::move(reply));
}

void Connection::close() {
  Base::Monitor::Hold hold(monitor_);
  closed_ = true;
  for (auto& [id, each] : waiting_) each->reply.settle(Lost::closed);
}

}  // namespace PlimBrowserEngine
