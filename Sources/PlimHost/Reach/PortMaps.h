#pragma once

#include <functional>
#include <string>
#include <vector>

#include "PlimLink/PortMapper.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Keeps the port of devices mapped at every router that can do it, until the running task is stopped. `found` gets the
/// mappings after each round.
void keepPortMapped(uint16_t port, const PlimCore::Policy& policy, const std::function<void(const std::string&)>& log,
                    const std::function<void(std::vector<PlimLink::PortMapper::Mapping>)>& found);

}  // namespace plim_host
