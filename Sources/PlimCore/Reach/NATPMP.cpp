#include "PlimCore/Reach/NATPMP.h"

#include "Base/Text/Bytes.h"
#include "PlimProtocol/Reach/UDPEndpoint.h"

namespace PlimCore::NATPMP {
namespace {

std::string refusal(uint16_t code) {
  switch (code) {
    case 1:
      return "the router does not speak this NAT-PMP version";
    case 2:
      return "the router refuses mappings (turned off in its settings?)";
    case 3:
      return "the router has no internet connection";
    case 4:
      return "the router is out of mappings";
    case 5:
      return "the router does not know this request";
    default:
      return "the router said no (code " + std::to_string(code) + ")";
  }
}

/// What the answer says behind its result and the router's time.
std::string_view checked(std::string_view answer, uint8_t opcode, size_t length) {
  if (answer.size() < length || Base::take<uint8_t>(answer) != 0 || Base::take<uint8_t>(answer) != opcode) {
    throw Failure("not a NAT-PMP answer");
  }
  if (const uint16_t code = Base::take<uint16_t>(answer)) throw Failure(refusal(code));
  return answer.substr(4);
}

}  // namespace

std::string addressRequest() { return std::string(2, '\0'); }

std::string mapUDP(uint16_t port, uint32_t lifetime) {
  std::string bytes("\0\1\0\0", 4);
  Base::append(bytes, port);
  Base::append(bytes, lifetime ? port : uint16_t(0));
  Base::append(bytes, lifetime);
  return bytes;
}

std::string address(std::string_view answer) {
  std::string_view rest = checked(answer, 128, 12);
  return PlimProtocol::ipv4Text(Base::take<uint32_t>(rest));
}

Mapped mapped(std::string_view answer) {
  std::string_view rest = checked(answer, 129, 16);
  Mapped found;
  found.internalPort = Base::take<uint16_t>(rest);
  found.externalPort = Base::take<uint16_t>(rest);
  found.lifetime = Base::take<uint32_t>(rest);
  return found;
}

bool isPublic(std::string_view address) {
  const std::optional<uint32_t> number = PlimProtocol::ipv4Number(address);
  if (!number) return false;
  const uint32_t a = *number >> 24, b = *number >> 16 & 255;
  const bool isPrivate = a == 10 || (a == 172 && b >= 16 && b <= 31) || (a == 192 && b == 168);
  const bool isSharedOrLocal = a == 0 || a == 127 || (a == 100 && b >= 64 && b <= 127) || (a == 169 && b == 254);
  return !isPrivate && !isSharedOrLocal && a < 224;
}

}  // namespace PlimCore::NATPMP
