#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "Base/Threads/Mailbox.h"
#include "PlimLink/PortMapper.h"

namespace plim_host {

namespace PortMapper = PlimLink::PortMapper;

/// Where paired devices find this machine. Only the host's own loop uses it.
struct Reach {
  using Addresses = std::vector<std::string>;

  uint16_t closedPort = 0;  ///< that devices need and this machine does not get; 0 when all is well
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
