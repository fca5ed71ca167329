#include "plim-host/Loop/AgentSeen.h"

#include "PlimCore/Settings/Policy.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {

Event agentSeen(AgentSight sight) {
  return {"agent",
          [sight = std::move(sight)](Host& host) {
            host.lastAgent = {sight, Base::monotonicClock().now()};
            if (sight.waitingUntil || sight.reading) return;
            host.broadcast(PlimProtocol::MessageKind::agentActed, PlimProtocol::JSONWire::encode(sight.acted));
            host.agentLines.insert(host.agentLines.begin(), {Base::Date::now(), sight.acted});
            size_t kept = static_cast<size_t>(host.policy.menuAgentLines);
            if (host.agentLines.size() > kept) host.agentLines.resize(kept);
          },
          true};
}

}  // namespace plim_host
