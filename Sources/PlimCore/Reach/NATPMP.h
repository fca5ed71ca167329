#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

/// What is asked of routers, so that devices elsewhere reach this machine (RFC 6886).
namespace PlimCore::NATPMP {

constexpr uint16_t port = 5351;     ///< of routers
constexpr double firstWait = 0.25;  ///< seconds for an answer

/// The router said no, or something else than an answer; the message is a sentence's end.
struct Failure : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// A port of the router that leads to one of this machine.
struct Mapped {
  uint16_t internalPort = 0;
  uint16_t externalPort = 0;
  uint32_t lifetime = 0;  ///< seconds
  bool operator==(const Mapped&) const = default;
};

/// Asks for the router's own address.
std::string addressRequest();
/// Asks that a UDP port lead here; a lifetime of 0 ends that.
std::string mapUDP(uint16_t port, uint32_t lifetime);

// The answers. They throw Failure.
std::string address(std::string_view answer);
Mapped mapped(std::string_view answer);

/// An IPv4 address that leads here from anywhere.
bool isPublic(std::string_view address);

}  // namespace PlimCore::NATPMP
