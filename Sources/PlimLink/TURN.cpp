#include "PlimLink/TURN.h"

#include <algorithm>
#include <array>

#include "Base/Text/Bytes.h"
#include "Base/Text/Coding.h"
#include "PlimProtocol/Reach/STUN.h"
#include "System/Crypto/Digest.h"

namespace PlimLink::TURN {
namespace {

using PlimProtocol::STUN::cookie;
using PlimProtocol::STUN::headerSize;
using PlimProtocol::STUN::numberAt;

constexpr uint32_t fingerprintMask = 0x5354554E;
constexpr size_t sealSize = 4 + 20, fingerprintSize = 4 + 4;
constexpr uint16_t kindBits = 0x0110;

constexpr std::pair<Method, std::string_view> names[] = {{Method::binding, "binding"},
                                                         {Method::allocate, "allocate"},
                                                         {Method::refresh, "refresh"},
                                                         {Method::send, "send"},
                                                         {Method::data, "data"},
                                                         {Method::createPermission, "createPermission"},
                                                         {Method::channelBind, "channelBind"}};

void append(std::string& bytes, Attribute type, std::string_view value) {
  if (value.size() > UINT16_MAX) throw Failure("an attribute is too long");
  Base::append(bytes, static_cast<uint16_t>(type));
  Base::append(bytes, static_cast<uint16_t>(value.size()));
  bytes += value;
  bytes.append((4 - value.size() % 4) % 4, '\0');
}

/// The length that the header tells: as if so many bytes more stood behind the header and what follows it.
void setLength(std::string& bytes, size_t whole) {
  if (whole - headerSize > UINT16_MAX) throw Failure("the message is too long");
  std::string length;
  Base::append(length, static_cast<uint16_t>(whole - headerSize));
  bytes.replace(2, 2, length);
}

std::string seal(std::string bytes, std::string_view key) {
  setLength(bytes, bytes.size() + sealSize);
  return System::hmac(System::Hash::sha1, key, bytes);
}

bool isMethod(uint16_t code) {
  return std::ranges::any_of(names, [&](const auto& each) { return static_cast<uint16_t>(each.first) == code; });
}

}  // namespace

std::string nameOf(Method method) {
  return std::string(std::ranges::find(names, method, &std::pair<Method, std::string_view>::first)->second);
}

std::optional<std::string> Message::value(Attribute type) const {
  const auto found = std::ranges::find(attributes, type, &std::pair<Attribute, std::string>::first);
  return found == attributes.end() ? std::nullopt : std::optional(found->second);
}

std::string encode(const Message& message, const std::optional<std::string>& key) {
  std::string bytes;
  Base::append(bytes,
               static_cast<uint16_t>(static_cast<uint16_t>(message.method) | static_cast<uint16_t>(message.kind)));
  Base::append(bytes, uint16_t(0));
  Base::append(bytes, cookie);
  bytes += message.id;
  for (const auto& [type, value] : message.attributes) append(bytes, type, value);
  if (key) append(bytes, Attribute::messageIntegrity, seal(bytes, *key));
  setLength(bytes, bytes.size() + fingerprintSize);
  std::string fingerprint;
  Base::append(fingerprint, crc32(bytes) ^ fingerprintMask);
  append(bytes, Attribute::fingerprint, fingerprint);
  return bytes;
}

Decoded decode(std::string_view bytes) {
  const auto check = [](bool holds) {
    if (!holds) throw Failure("malformed");
  };
  check(bytes.size() >= headerSize && static_cast<uint8_t>(bytes[0]) < 0x40);
  const uint16_t type = numberAt<uint16_t>(bytes, 0), length = numberAt<uint16_t>(bytes, 2);
  check(numberAt<uint32_t>(bytes, 4) == cookie && length % 4 == 0 && length == bytes.size() - headerSize);
  check(isMethod(type & ~kindBits));
  Decoded found{{Method(type & ~kindBits), Kind(type & kindBits), std::string(bytes.substr(8, 12)), {}}, std::nullopt};
  for (size_t at = headerSize; at < bytes.size();) {
    check(at + 4 <= bytes.size());
    const auto attribute = Attribute(numberAt<uint16_t>(bytes, at));
    const size_t size = numberAt<uint16_t>(bytes, at + 2), end = at + 4 + size;
    check(end <= bytes.size());
    if (attribute == Attribute::fingerprint) {
      check(size == 4 && end == bytes.size());
      const bool fits = (crc32(bytes.substr(0, at)) ^ numberAt<uint32_t>(bytes, at + 4)) == fingerprintMask;
      if (!fits) throw Failure("bad fingerprint");
      break;
    }
    // What follows the seal is not covered by it.
    if (!found.integrityAt) found.message.attributes.emplace_back(attribute, bytes.substr(at + 4, size));
    if (attribute == Attribute::messageIntegrity && !found.integrityAt) found.integrityAt = at;
    at = end + (4 - size % 4) % 4;
  }
  return found;
}

bool verify(std::string_view bytes, size_t integrityAt, std::string_view key) {
  if (integrityAt < headerSize || bytes.size() < integrityAt + sealSize) return false;
  return Base::sameInConstantTime(seal(std::string(bytes.substr(0, integrityAt)), key),
                                  bytes.substr(integrityAt + 4, sealSize - 4));
}

std::string keyOf(std::string_view username, std::string_view realm, std::string_view password) {
  return System::digest(System::Hash::md5,
                        std::string(username).append(":").append(realm).append(":").append(password));
}

std::optional<std::string> xorAddress(const PlimProtocol::UDPEndpoint& endpoint) {
  const std::optional<uint32_t> address = PlimProtocol::ipv4Number(endpoint.address);
  if (!address) return std::nullopt;
  std::string value("\0\1", 2);
  Base::append(value, static_cast<uint16_t>(endpoint.port ^ cookie >> 16));
  Base::append(value, *address ^ cookie);
  return value;
}

std::optional<PlimProtocol::UDPEndpoint> endpoint(const std::optional<std::string>& value) {
  if (!value || value->size() != 8) return std::nullopt;
  return PlimProtocol::STUN::addressOf(*value, true);
}

uint32_t crc32(std::string_view bytes) {
  static const std::array<uint32_t, 256> table = [] {
    std::array<uint32_t, 256> made;
    for (uint32_t index = 0; index < made.size(); index++) {
      uint32_t value = index;
      for (int bit = 0; bit < 8; bit++) value = value & 1 ? value >> 1 ^ 0xEDB88320 : value >> 1;
      made[index] = value;
    }
    return made;
  }();
  uint32_t value = ~0u;
  for (char byte : bytes) value = table[(value ^ static_cast<uint8_t>(byte)) & 255] ^ value >> 8;
  return ~value;
}

}  // namespace PlimLink::TURN
