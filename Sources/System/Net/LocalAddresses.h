#pragma once

#include <string>
#include <vector>

/// Where this machine is on its networks.
namespace System::LocalAddresses {

struct Interface {
  std::string name;
  std::string address;  ///< IPv4, as numbers
  bool operator==(const Interface&) const = default;
};

/// Those that are up, without the loopback, in the system's order; one of several addresses comes several times. Empty
/// when the system does not tell.
std::vector<Interface> interfaces();
std::vector<std::string> ipv4();

}  // namespace System::LocalAddresses
