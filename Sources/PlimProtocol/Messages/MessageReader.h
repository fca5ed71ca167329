#pragma once

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "PlimProtocol/Messages/MessageKind.h"

namespace PlimProtocol {

/// What stands before each message: its kind in one byte and the length of its payload in four, highest first.
struct Header {
  static constexpr size_t size = 5;

  MessageKind kind = MessageKind::unknown;
  uint32_t length = 0;

  std::string encoded() const;
  /// Reads the start of the bytes; nothing when there are fewer than five.
  static std::optional<Header> decode(std::string_view bytes);
  bool operator==(const Header&) const = default;
};

/// The message as it is sent: header and payload.
std::string framed(MessageKind kind, std::string_view payload);

/// Cuts whole messages out of the bytes that one connection receives.
class MessageReader {
 public:
  static constexpr uint32_t maxLength = 33'554'432;

  /// A header announces more than a reader takes. The connection is of no use any more.
  struct Oversize : std::runtime_error {
    explicit Oversize(uint32_t length);
    uint32_t length;
  };

  struct Message {
    MessageKind kind = MessageKind::unknown;
    std::string payload;
    bool operator==(const Message&) const = default;
  };

  void append(std::string_view bytes);
  /// The next message that is there whole. Throws Oversize, again at each call.
  std::optional<Message> next();
  /// What was received and not yet taken.
  std::string_view buffer() const { return std::string_view(bytes_).substr(taken_); }

 private:
  std::string bytes_;
  size_t taken_ = 0;  ///< of the front of the bytes
};

}  // namespace PlimProtocol
