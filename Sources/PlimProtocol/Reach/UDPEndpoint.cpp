#include "PlimProtocol/Reach/UDPEndpoint.h"

#include "Base/Text/Text.h"

namespace PlimProtocol {

std::optional<uint32_t> ipv4Number(std::string_view address) {
  uint32_t number = 0;
  int count = 0;
  for (std::string_view piece : Base::split(address, '.')) {
    const std::optional<int64_t> part = Base::wholeNumber(piece);
    if (!part || *part < 0 || *part > 255) continue;
    number = number << 8 | static_cast<uint32_t>(*part);
    count++;
  }
  return count == 4 ? std::optional(number) : std::nullopt;
}

std::string ipv4Text(uint32_t number) {
  std::string text;
  for (int shift = 24; shift >= 0; shift -= 8) {
    text += std::to_string(number >> shift & 255);
    if (shift) text += '.';
  }
  return text;
}

BASE_FIELDS(UDPEndpoint) {
  field("address", it.address);
  field("port", it.port);
}

}  // namespace PlimProtocol
