#pragma once

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "PlimProtocol/Reach/UDPEndpoint.h"

/// The messages between the host and a relay (RFC 8489 and RFC 8656), over UDP and for IPv4.
namespace PlimLink::TURN {

enum class Method : uint16_t {
  binding = 0x001,
  allocate = 0x003,
  refresh = 0x004,
  send = 0x006,
  data = 0x007,
  createPermission = 0x008,
  channelBind = 0x009
};
std::string nameOf(Method method);

enum class Kind : uint16_t { request = 0x0000, indication = 0x0010, success = 0x0100, error = 0x0110 };

/// Numbers beyond these travel along as they are.
enum class Attribute : uint16_t {
  username = 0x0006,
  messageIntegrity = 0x0008,
  errorCode = 0x0009,
  channelNumber = 0x000C,
  lifetime = 0x000D,
  xorPeerAddress = 0x0012,
  data = 0x0013,
  realm = 0x0014,
  nonce = 0x0015,
  xorRelayedAddress = 0x0016,
  requestedTransport = 0x0019,
  xorMappedAddress = 0x0020,
  fingerprint = 0x8028
};
using Attributes = std::vector<std::pair<Attribute, std::string>>;

/// The value of REQUESTED-TRANSPORT for UDP.
inline const std::string udp("\x11\0\0\0", 4);

struct Message {
  Method method = Method::binding;
  Kind kind = Kind::request;
  std::string id;  ///< 12 bytes
  Attributes attributes;

  /// The first attribute of that type.
  std::optional<std::string> value(Attribute type) const;
  bool operator==(const Message&) const = default;
};

struct Failure : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// With a key the message is sealed under it. Throws Failure when an attribute or the message is too long.
std::string encode(const Message& message, const std::optional<std::string>& key = std::nullopt);

struct Decoded {
  Message message;
  std::optional<size_t> integrityAt;  ///< where the seal lies, for `verify`
};
/// Throws Failure for whatever is no whole message. The seal is not checked.
Decoded decode(std::string_view bytes);
bool verify(std::string_view bytes, size_t integrityAt, std::string_view key);

/// The key of a user at a relay.
std::string keyOf(std::string_view username, std::string_view realm, std::string_view password);

/// An address as the value of an attribute; missing unless it is IPv4 in numbers.
std::optional<std::string> xorAddress(const PlimProtocol::UDPEndpoint& endpoint);
std::optional<PlimProtocol::UDPEndpoint> endpoint(const std::optional<std::string>& value);

uint32_t crc32(std::string_view bytes);

}  // namespace PlimLink::TURN
