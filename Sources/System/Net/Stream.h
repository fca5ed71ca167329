#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

#include "Base/Files/Files.h"
#include "System/Limit.h"

namespace System {

/// A connection could not be made, or broke; the message is a whole sentence.
struct NetError : std::runtime_error {
  using std::runtime_error::runtime_error;
};
/// The limit of a wait came first.
struct NetTimeout : NetError {
  using NetError::NetError;
};
/// The running call was stopped, or the stream or listener closed from this side, while somebody waited.
struct NetStopped : NetError {
  using NetError::NetError;
};

/// One end of a network connection.
struct Address {
  std::string host;  ///< as numbers
  uint16_t port = 0;

  bool operator==(const Address&) const = default;
};

/// Bytes both ways over one connection, plain or encrypted. One thread may read while another writes, and any may
/// close.
class Stream {
 public:
  virtual ~Stream() = default;

  /// Waits for bytes and takes what has come, as far as there is room; 0 at the end of what the peer sends. Throws
  /// NetError.
  virtual size_t read(std::span<char> into, const Limit& limit = {}) = 0;
  /// The same without any wait; missing when nothing has come. When there is room left, nothing more has come yet.
  virtual std::optional<size_t> readNow(std::span<char> into) = 0;
  /// Sends all of the bytes. Throws NetError; then nobody knows how many of them left.
  virtual void write(std::string_view bytes, const Limit& limit = {}) = 0;
  /// Tells the peer that nothing more will be written; it may still write.
  virtual void finish() = 0;
  /// Ends the connection: whoever waits at either end goes on at once.
  virtual void close() = 0;

  virtual Address peer() const = 0;
  /// For waiting on many streams at once: readable when `readNow`, having left room before, may find something.
  virtual int descriptor() const = 0;
};

/// Connects to a program on this machine. Throws NetError.
std::unique_ptr<Stream> connect(const Base::Path& socket);
/// Connects by TCP, without delaying short messages. Throws NetError.
std::unique_ptr<Stream> connect(const std::string& host, uint16_t port, const Limit& limit = {});

}  // namespace System
