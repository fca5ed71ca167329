#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "Base/JSON/Record.h"

namespace PlimProtocol {

/// Where a UDP socket is reached.
struct UDPEndpoint {
  std::string address;  ///< IPv4, as numbers
  uint16_t port = 0;

  std::string text() const { return address + ":" + std::to_string(port); }
  auto operator<=>(const UDPEndpoint&) const = default;
};
BASE_JSON(UDPEndpoint);

/// An IPv4 address as a number, from its text and back; missing when the text has not four numbers.
std::optional<uint32_t> ipv4Number(std::string_view address);
std::string ipv4Text(uint32_t number);

}  // namespace PlimProtocol
