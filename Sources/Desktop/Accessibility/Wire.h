#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Base/Files/Files.h"
#include "Desktop/Code.h"

using GDBusMessage = struct _GDBusMessage;
using GVariant = struct _GVariant;

namespace Desktop {

/// An operation or property of the objects on a bus.
struct Method {
  const char* interface;
  const char* name;
};

/// What came over a wire.
class Message {
 public:
  Message() = default;
  explicit Message(GDBusMessage* message) : message_(message) {}

  explicit operator bool() const { return message_ != nullptr; }
  /// The number of the call that it answers; 0 when it is no answer.
  uint32_t answers() const;
  /// How the call ended.
  Code code() const;
  /// Null when there are none.
  GVariant* values() const;
  const char* sender() const;
  const char* path() const;

 private:
  struct Unref {
    void operator()(GDBusMessage* message) const;
  };
  std::unique_ptr<GDBusMessage, Unref> message_;
};

/// A connection to a message bus, or straight to a program, for one thread at a time.
///
/// A window is thousands of small calls. GDBus would wake another thread for each and read its answer in pieces; here
/// whole batches go out and come in at once. The form of the messages is left to GIO.
class Wire {
 public:
  /// Where it leads: on a bus every peer has a name.
  enum class To { bus, program };

  /// Null when nobody answers there within `timeout` seconds.
  static std::unique_ptr<Wire> open(const std::string& address, To to, double timeout);

  bool alive() const { return bool(socket_); }

  /// Puts a call among those to be sent, and gives its number. `destination` is null on a wire to a program;
  /// `arguments` may be null.
  uint32_t call(const char* destination, const char* path, Method method, GVariant* arguments);
  /// Sends what is to be sent, and waits for a message; null when the moment on the monotonic clock has come, the
  /// running task is stopped, or the wire is dead.
  Message receive(double until);
  /// The next message that has come already; null when there is none.
  Message next();

  /// Waits for the answer to a call; what else comes meanwhile is dropped. Null as with `receive`.
  Message answerTo(uint32_t number, double until);
  Message ask(const char* destination, const char* path, Method method, GVariant* arguments, double until);

  /// The socket, for somebody else to go on with: the next that comes over it is the beginning of a message.
  Base::Descriptor release();

 private:
  explicit Wire(Base::Descriptor socket) : socket_(std::move(socket)) {}
  bool introduce(To to, double until);
  std::optional<std::string> line(double until);
  /// Moves bytes both ways; false when the moment has come or the other end is gone.
  bool exchange(double until);

  Base::Descriptor socket_;
  uint32_t last_ = 0;
  std::string out_;
  std::string in_;
  size_t read_ = 0;  ///< how much of `in_` has been handed on
};

}  // namespace Desktop
