#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "plim-host/Devices/StrangerGate.h"
#include "plim-host/Loop/Event.h"

/// Which devices may work with the host: those whose key stands in the list of paired devices, which the host shares
/// with its sub-commands.
namespace plim_host {

struct Host;

/// As the device is told.
PlimProtocol::PairResult::Outcome outcomeOf(PlimCore::DeviceRoster::Pairing result);

/// One try at the code that this machine shows; the device is answered. A request that cannot be read gets no answer.
void pairRequested(Host& host, const std::function<void(PlimProtocol::MessageKind, const std::string&)>& answer,
                   const std::optional<std::string>& key, const std::string& payload);

/// A device that is not paired has read the code: it becomes a client.
Event strangerPairs(const StrangerGate::Link& link, StrangerGate::Wish wish);

/// A paired device greeted the host; any other key is ignored.
void noteSeen(Host& host, const std::string& key);

/// Takes the list as it stands; for the start.
void readDevices(Host& host);
/// Another program may have changed the list: devices that are no longer in it are cut off.
Event devicesChanged();

}  // namespace plim_host
