#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "System/Net/LocalAddresses.h"

namespace PlimCore {
struct LinkPolicy;
}

/// Has routers hand on to this machine what comes to one of their ports.
namespace PlimLink::PortMapper {

using System::LocalAddresses::Interface;

/// A port at which a router hands on what comes from outside.
struct Mapping {
  Interface interface;
  std::string gateway;
  std::string publicAddress;  ///< of the router
  uint16_t port = 0;
  uint32_t lifetime = 0;  ///< seconds

  bool operator==(const Mapping&) const = default;
};

/// The router of an interface, IPv4 in numbers.
std::optional<std::string> gatewayOf(const std::string& interface);
/// The same from the system's table of routes.
std::optional<std::string> gatewayIn(const std::string& routes, const std::string& interface);

/// What became of one interface: a mapping that devices can use, and a line for the log in every case.
struct Outcome {
  std::optional<Mapping> mapping;
  std::string said;
};
/// Asks the interface's router and then a server outside whether the way leads here; each may take seconds.
Outcome tryMap(uint16_t port, const Interface& interface, const PlimCore::LinkPolicy& policy);

/// Has the router drop it; no answer is needed.
void unmap(const Mapping& mapping, uint16_t internalPort);

}  // namespace PlimLink::PortMapper
