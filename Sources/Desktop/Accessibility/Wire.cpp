#include "Desktop/Accessibility/Wire.h"

#include <fcntl.h>
#include <gio/gio.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cmath>

#include "Base/Memory/ReadBuffer.h"
#include "Base/Time/Clock.h"
#include "System/Poll.h"

namespace Desktop {

namespace {

/// The socket behind an address of D-Bus; without number when nobody is there.
Base::Descriptor socketTo(const std::string& address) {
  GIOStream* stream = g_dbus_address_get_stream_sync(address.c_str(), nullptr, nullptr, nullptr);
  if (!stream) return {};
  Base::Descriptor socket;
  if (G_IS_SOCKET_CONNECTION(stream)) {
    int number = g_socket_get_fd(g_socket_connection_get_socket(G_SOCKET_CONNECTION(stream)));
    socket = Base::Descriptor(fcntl(number, F_DUPFD_CLOEXEC, 0));
    fcntl(socket.get(), F_SETFL, O_NONBLOCK);
  }
  g_object_unref(stream);
  return socket;
}

constexpr std::pair<std::string_view, Code> errors[] = {
    {"org.freedesktop.DBus.Error.ServiceUnknown", Code::gone},
    {"org.freedesktop.DBus.Error.NameHasNoOwner", Code::gone},
    {"org.freedesktop.DBus.Error.UnknownObject", Code::gone},
    {"org.freedesktop.DBus.Error.Disconnected", Code::gone},
    {"org.freedesktop.DBus.Error.NoReply", Code::noAnswer},
    {"org.freedesktop.DBus.Error.Timeout", Code::noAnswer},
    {"org.freedesktop.DBus.Error.TimedOut", Code::noAnswer},
};

}  // namespace

void Message::Unref::operator()(GDBusMessage* message) const { g_object_unref(message); }

uint32_t Message::answers() const { return g_dbus_message_get_reply_serial(message_.get()); }
GVariant* Message::values() const { return g_dbus_message_get_body(message_.get()); }
const char* Message::sender() const { return g_dbus_message_get_sender(message_.get()); }
const char* Message::path() const { return g_dbus_message_get_path(message_.get()); }

Code Message::code() const {
  if (g_dbus_message_get_message_type(message_.get()) != G_DBUS_MESSAGE_TYPE_ERROR) return Code::ok;
  const char* name = g_dbus_message_get_error_name(message_.get());
  for (auto& [error, code] : errors) {
    if (name && error == name) return code;
  }
  return Code::noAttribute;
}

std::unique_ptr<Wire> Wire::open(const std::string& address, To to, double timeout) {
  Base::Descriptor socket = socketTo(address);
  if (!socket) return nullptr;
  std::unique_ptr<Wire> wire(new Wire(std::move(socket)));
  return wire->introduce(to, Base::monotonicClock().now() + timeout) ? std::move(wire) : nullptr;
}

/// The other end asks the system who we are; the number only has to agree.
bool Wire::introduce(To to, double until) {
  std::string user;
  for (char digit : std::to_string(getuid())) user += {'3', digit};
  out_ = std::string(1, '\0') + "AUTH EXTERNAL " + user + "\r\n";
  auto answer = line(until);
  if (!answer || !answer->starts_with("OK")) return false;
  out_ += "BEGIN\r\n";
  if (to == To::program) return true;
  Message hello =
      ask("org.freedesktop.DBus", "/org/freedesktop/DBus", {"org.freedesktop.DBus", "Hello"}, nullptr, until);
  return hello && hello.code() == Code::ok;
}

std::optional<std::string> Wire::line(double until) {
  size_t end;
  while ((end = in_.find("\r\n")) == in_.npos) {
    if (!exchange(until)) return std::nullopt;
  }
  std::string text = in_.substr(0, end);
  in_.erase(0, end + 2);
  return text;
}

Message Wire::answerTo(uint32_t number, double until) {
  while (Message message = receive(until)) {
    if (message.answers() == number) return message;
  }
  return {};
}

Message Wire::ask(const char* destination, const char* path, Method method, GVariant* arguments, double until) {
  return answerTo(call(destination, path, method, arguments), until);
}

uint32_t Wire::call(const char* destination, const char* path, Method method, GVariant* arguments) {
  GDBusMessage* message = g_dbus_message_new_method_call(destination, path, method.interface, method.name);
  g_dbus_message_set_serial(message, ++last_);
  if (arguments) g_dbus_message_set_body(message, arguments);
  size_t size = 0;
  guchar* bytes = g_dbus_message_to_blob(message, &size, G_DBUS_CAPABILITY_FLAGS_NONE, nullptr);
  if (bytes) out_.append(reinterpret_cast<char*>(bytes), size);
  g_free(bytes);
  g_object_unref(message);
  return last_;
}

Message Wire::receive(double until) {
  while (true) {
    if (Message message = next()) return message;
    if (!exchange(until)) return {};
  }
}

Message Wire::next() {
  constexpr size_t smallest = 16;
  std::string_view rest = std::string_view(in_).substr(read_);
  if (rest.size() < smallest) return {};
  auto* bytes = reinterpret_cast<guchar*>(in_.data() + read_);
  gssize size = g_dbus_message_bytes_needed(bytes, rest.size(), nullptr);
  if (size < 0) socket_.close();
  if (size < 0 || rest.size() < static_cast<size_t>(size)) return {};
  GDBusMessage* message = g_dbus_message_new_from_blob(bytes, size, G_DBUS_CAPABILITY_FLAGS_NONE, nullptr);
  read_ += size;
  return message ? Message(message) : next();
}

Base::Descriptor Wire::release() {
  // The rest of a message is on its way when its beginning is here.
  double until = Base::monotonicClock().now() + 0.1;
  do {
    while (next()) {
    }
  } while (read_ < in_.size() && exchange(until));
  return std::move(socket_);
}

bool Wire::exchange(double until) {
  if (!socket_) return false;
  if (!out_.empty()) {
    ssize_t sent = System::retried([&] { return ::send(socket_.get(), out_.data(), out_.size(), MSG_NOSIGNAL); });
    if (sent > 0) out_.erase(0, sent);
    if (sent < 0 && errno != EAGAIN) socket_.close();
  }
  pollfd watched{socket_.get(), short(out_.empty() ? POLLIN : POLLIN | POLLOUT), 0};
  System::Limit limit{std::isfinite(until) ? &Base::monotonicClock() : nullptr, until};
  if (!socket_ || System::waitFor({&watched, 1}, limit) != System::Woken::ready) return false;
  if (!(watched.revents & ~POLLOUT)) return true;
  Base::ReadBuffer buffer;
  ssize_t count = System::retried([&] { return ::recv(socket_.get(), buffer.room().data(), buffer.size, 0); });
  if (count == 0 || (count < 0 && errno != EAGAIN)) socket_.close();
  if (count <= 0) return bool(socket_);
  in_.erase(0, std::exchange(read_, 0));
  in_ += buffer.filled(count);
  return true;
}

}  // namespace Desktop
