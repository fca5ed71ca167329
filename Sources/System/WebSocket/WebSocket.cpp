#include "System/WebSocket/WebSocket.h"

#include <libwebsockets.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <deque>
#include <filesystem>
#include <vector>

#include "Base/Text/URL.h"
#include "Base/Threads/Monitor.h"
#include "System/Library.h"

namespace System {
namespace {

#define LWS_FUNCTION(name) decltype(lws_##name)* const name = loaded.get<decltype(lws_##name)>("lws_" #name)

/// Loaded with the first connection: most hosts never make one.
struct Functions {
  const Library loaded{LIBRARY_websockets};
  LWS_FUNCTION(set_log_level);
  LWS_FUNCTION(create_context);
  LWS_FUNCTION(context_destroy);
  LWS_FUNCTION(context_user);
  LWS_FUNCTION(get_context);
  LWS_FUNCTION(client_connect_via_info);
  LWS_FUNCTION(service);
  LWS_FUNCTION(cancel_service);
  LWS_FUNCTION(set_timeout);
  LWS_FUNCTION(callback_on_writable);
  LWS_FUNCTION(write);
  LWS_FUNCTION(close_reason);
  LWS_FUNCTION(is_final_fragment);
  LWS_FUNCTION(remaining_packet_payload);
};

#undef LWS_FUNCTION

const Functions& library() {
  static const Functions functions;
  return functions;
}

constexpr size_t mostBytes = 1024 * 1024;  // of a message

/// The library's side of one connection after another: Debian 13's leaves a descriptor open with each that it ends.
struct Context {
  struct Release {
    void operator()(lws_context* each) const { library().context_destroy(each); }
  };

  std::string authorities;                 ///< their file
  std::filesystem::file_time_type asOf{};  ///< when that was written
  void* connection = nullptr;
  std::unique_ptr<lws_context, Release> handle;
};

struct Contexts {
  Base::Monitor monitor;
  std::vector<std::unique_ptr<Context>> free GUARDED_BY(monitor);
};

Contexts& contexts() {
  static auto& all = *new Contexts;  // to the end, when the library may be gone
  return all;
}

}  // namespace

class WebSocket::Connection {
 public:
  Connection(const std::string& url, const Base::Path& authorities)
      : url_(Base::URL::parse(url).value_or(Base::URL())) {
    context_ = contextFor(authorities.string());
    context_->connection = this;
    task_ = Base::Task("websocket", [this] { run(); });
  }
  ~Connection() {
    ends_ = true;
    wake();
    task_.join();
    if (!ended_) return;
    context_->connection = nullptr;
    Base::Monitor::Hold hold(contexts().monitor);
    contexts().free.push_back(std::move(context_));
  }

  std::string receive(const Limit& limit) {
    Base::Monitor::Hold hold(monitor_);
    const auto ready = [this]() HOLDING(monitor_) { return !received_.empty() || end_; };
    const bool came =
        limit.clock ? hold.wait(*limit.clock, limit.moment, ready, limit.stop) : hold.wait(ready, limit.stop);
    if (!received_.empty()) {
      std::string text = std::move(received_.front());
      received_.pop_front();
      return text;
    }
    if (end_) throw *end_;
    if (!came && limit.stopped()) throw NetStopped("The wait for a message was stopped.");
    throw NetTimeout("No message came in time.");
  }

  void send(std::string text) {
    {
      Base::Monitor::Hold hold(monitor_);
      if (end_) return;
      toSend_.push_back(std::move(text));
    }
    wake();
  }

 private:
  /// There is no handle where the library could make none, as without a free descriptor.
  void wake() const {
    if (context_->handle) library().cancel_service(context_->handle.get());
  }

  static std::unique_ptr<Context> contextFor(const std::string& authorities) {
    std::error_code missing;
    const auto asOf = std::filesystem::last_write_time(authorities, missing);
    {
      Base::Monitor::Hold hold(contexts().monitor);
      auto& free = contexts().free;
      const auto found = std::ranges::find_if(
          free, [&](const auto& each) { return each->authorities == authorities && each->asOf == asOf; });
      if (found != free.end()) {
        std::unique_ptr<Context> context = std::move(*found);
        free.erase(found);
        return context;
      }
    }
    auto context = std::make_unique<Context>(authorities, asOf);
    library().set_log_level(0, nullptr);
    lws_context_creation_info info{};
    info.port = CONTEXT_PORT_NO_LISTEN;
    info.protocols = protocols;
    info.options = LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT;
    info.user = context.get();
    if (!authorities.empty()) info.client_ssl_ca_filepath = context->authorities.c_str();
    context->handle.reset(library().create_context(&info));
    return context;
  }

  /// All that is under way happens on this thread.
  void run() {
    if (!context_->handle || !connect()) {
      ended_ = context_->handle != nullptr;
      return end("the address cannot be used", 0);
    }
    while (!closed_ && library().service(context_->handle.get(), 0) >= 0) {
    }
    end("the connection ended", 0);
  }

  bool connect() {
    const bool secure = url_.scheme == "wss";
    if (!url_.host || !(secure || url_.scheme == "ws")) return false;
    const std::string path = (url_.path.empty() ? "/" : url_.path) + (url_.query ? "?" + *url_.query : "");
    lws_client_connect_info info{};
    info.context = context_->handle.get();
    info.address = info.host = info.origin = url_.host->c_str();
    info.port = url_.port.value_or(secure ? 443 : 80);
    info.path = path.c_str();
    info.ssl_connection = secure ? LCCSCF_USE_SSL : 0;
    info.local_protocol_name = protocols[0].name;
    info.pwsi = &socket_;
    return library().client_connect_via_info(&info) != nullptr || closed_;
  }

  static int called(lws* socket, lws_callback_reasons reason, void*, void* bytes, size_t count) {
    auto* context = static_cast<Context*>(library().context_user(library().get_context(socket)));
    auto* self = context ? static_cast<Connection*>(context->connection) : nullptr;
    if (self && reason == LWS_CALLBACK_WSI_DESTROY && socket == self->socket_) self->closed_ = self->ended_ = true;
    return self ? self->heard(reason, {static_cast<const char*>(bytes), bytes ? count : 0}) : 0;
  }

  /// Anything but 0 closes the connection.
  int heard(lws_callback_reasons reason, std::string_view bytes) {
    switch (reason) {
      case LWS_CALLBACK_CLIENT_ESTABLISHED:
        open_ = true;
        askToWrite();
        return 0;
      case LWS_CALLBACK_EVENT_WAIT_CANCELLED:
        // One that is still being made is closed at once.
        if (ends_ && !open_ && !closed_ && socket_)
          library().set_timeout(socket_, PENDING_TIMEOUT_CLOSE_ACK, LWS_TO_KILL_SYNC);
        closed_ = closed_ || (ends_ && !open_ && !socket_);
        askToWrite();
        return 0;
      case LWS_CALLBACK_CLIENT_WRITEABLE:
        return write();
      case LWS_CALLBACK_CLIENT_RECEIVE:
        return take(bytes);
      case LWS_CALLBACK_WS_PEER_INITIATED_CLOSE:
        if (bytes.size() >= 2) code_ = static_cast<uint8_t>(bytes[0]) << 8 | static_cast<uint8_t>(bytes[1]);
        return 0;
      case LWS_CALLBACK_CLIENT_CONNECTION_ERROR:
        end(bytes.empty() ? "no connection" : std::string(bytes), 0);
        closed_ = ended_ = true;
        return 0;
      case LWS_CALLBACK_CLIENT_CLOSED:
        end("the connection ended", code_);
        closed_ = ended_ = true;
        return 0;
      default:
        return 0;
    }
  }

  void askToWrite() {
    Base::Monitor::Hold hold(monitor_);
    if (open_ && (ends_ || !toSend_.empty())) library().callback_on_writable(socket_);
  }

  int write() {
    if (ends_) {
      library().close_reason(socket_, static_cast<lws_close_status>(goingAway), nullptr, 0);
      return -1;
    }
    std::string text;
    {
      Base::Monitor::Hold hold(monitor_);
      if (toSend_.empty()) return 0;
      text = std::move(toSend_.front());
      toSend_.pop_front();
    }
    std::string framed(LWS_PRE, '\0');  // room for the frame's head
    framed += text;
    auto* start = reinterpret_cast<unsigned char*>(framed.data()) + LWS_PRE;
    if (library().write(socket_, start, text.size(), LWS_WRITE_TEXT) < static_cast<int>(text.size())) return -1;
    askToWrite();
    return 0;
  }

  int take(std::string_view bytes) {
    partly_ += bytes;
    if (partly_.size() > mostBytes) return -1;
    if (!library().is_final_fragment(socket_) || library().remaining_packet_payload(socket_) > 0) return 0;
    Base::Monitor::Hold hold(monitor_);
    received_.push_back(std::exchange(partly_, {}));
    hold.changed();
    return 0;
  }

  void end(const std::string& why, int code) {
    Base::Monitor::Hold hold(monitor_);
    if (!end_) end_.emplace(why, code);
    hold.changed();
  }

  static constexpr lws_protocols protocols[] = {{"plim", called, 0, 0, 0, nullptr, 0}, {}};

  const Base::URL url_;
  std::atomic<bool> ends_ = false;
  Base::Monitor monitor_;
  std::deque<std::string> received_ GUARDED_BY(monitor_), toSend_ GUARDED_BY(monitor_);
  std::optional<WebSocketClosed> end_ GUARDED_BY(monitor_);
  // The task's own.
  std::unique_ptr<Context> context_;
  lws* socket_ = nullptr;
  std::string partly_;
  int code_ = 0;
  bool open_ = false, closed_ = false;
  bool ended_ = false;  ///< the library has no more of it, so the next one may have its context
  Base::Task task_;
};

WebSocket::WebSocket(const std::string& url, const Base::Path& authorities)
    : connection_(std::make_unique<Connection>(url, authorities)) {}
WebSocket::~WebSocket() = default;

std::string WebSocket::receive(const Limit& limit) { return connection_->receive(limit); }
void WebSocket::send(std::string text) { connection_->send(std::move(text)); }

}  // namespace System
