#pragma once

#include <functional>
#include <string>

#include "PlimLink/PathHost.h"
#include "PlimLink/RendezvousPoster.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Keeps an address at a relay for devices that find no other way, until the running task is stopped.
void keepRelay(PlimLink::PathHost& paths, const PlimLink::RendezvousPoster& poster, const PlimCore::Policy& policy,
               const std::function<void(const std::string&)>& log);

}  // namespace plim_host
