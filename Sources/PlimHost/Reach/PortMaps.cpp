#include "PlimHost/Reach/PortMaps.h"

#include <algorithm>
#include <map>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {

using PlimLink::PortMapper::Mapping;

constexpr double shortestPause = 5;  // however short a router grants a mapping

void keepPortMapped(uint16_t port, const PlimCore::Policy& policy, const std::function<void(const std::string&)>& log,
                    const std::function<void(std::vector<Mapping>)>& found) {
  std::map<std::string, std::string> said;  // by interface
  double pause = 0;
  do {
    std::vector<Mapping> mappings;
    pause = policy.portMapRenewInterval;
    for (const auto& interface : System::LocalAddresses::interfaces()) {
      PlimLink::PortMapper::Outcome outcome = PlimLink::PortMapper::tryMap(port, interface, policy);
      std::string& before = said[interface.name];
      if (before != outcome.said) log("port map, " + interface.name + ": " + outcome.said);
      before = outcome.said;
      if (!outcome.mapping) continue;
      pause = std::min(pause, outcome.mapping->lifetime / 2.0);
      mappings.push_back(std::move(*outcome.mapping));
    }
    found(std::move(mappings));
  } while (Base::pause(Base::monotonicClock(), std::max(pause, shortestPause)));
}

}  // namespace plim_host
