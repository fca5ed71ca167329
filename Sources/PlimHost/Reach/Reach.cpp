#include "PlimHost/Reach/Reach.h"

#include <algorithm>

#include "PlimCore/Reach/NATPMP.h"

namespace plim_host {

Reach::Addresses Reach::addresses() const {
  const Addresses local = System::LocalAddresses::ipv4();
  Addresses all = local;
  for (const PortMapper::Mapping& map : maps) {
    if (std::ranges::find(local, map.publicAddress) == local.end()) all.push_back(map.publicAddress);
  }
  return all;
}

bool Reach::mapsRead(std::vector<PortMapper::Mapping> fresh) {
  const bool isSame =
      std::ranges::equal(maps, fresh, {}, &PortMapper::Mapping::publicAddress, &PortMapper::Mapping::publicAddress);
  maps = std::move(fresh);
  return !isSame;
}

void Reach::postWhereabouts() const {
  if (!rendezvous) return;
  Addresses open = addresses();
  std::erase_if(open, [](const std::string& address) { return !PlimCore::NATPMP::isPublic(address); });
  rendezvous->put(std::move(open));
}

void Reach::unmap(const std::function<void(const PortMapper::Mapping&)>& unmap) {
  mapping.stop();
  for (const PortMapper::Mapping& map : std::exchange(maps, {})) unmap(map);
}

}  // namespace plim_host
