#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "Base/Threads/Mailbox.h"
#include "System/Net/LocalAddresses.h"

namespace plim_host {

namespace PortMapper {

/// A port at which a router hands on what comes from outside.
struct Mapping {
  System::LocalAddresses::Interface interface;
  std::string gateway;
  std::string publicAddress;  ///< of the router
  uint16_t port = 0;
  uint32_t lifetime = 0;  ///< seconds

  bool operator==(const Mapping&) const = default;
};

}  // namespace PortMapper

/// Where paired devices find this machine. Only the host's own loop uses it.
struct Reach {
  using Addresses = std::vector<std::string>;

  std::vector<PortMapper::Mapping> maps = {};
  Base::Task mapping = {};                         ///< keeps them alive
  Base::Mailbox<Addresses>* rendezvous = nullptr;  ///< to the service that devices ask; missing when it is off

  /// Those on the own networks, then the routers' public ones.
  Addresses addresses() const;
  /// Takes fresh mappings; true when the public addresses are others than before.
  bool mapsRead(std::vector<PortMapper::Mapping> fresh);
  void postWhereabouts() const;
  /// Ends the mappings; `unmap` has a router drop one.
  void unmap(const std::function<void(const PortMapper::Mapping&)>& unmap);
};

}  // namespace plim_host
