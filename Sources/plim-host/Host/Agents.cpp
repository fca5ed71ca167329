#include "plim-host/Host/Agents.h"

#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/StopFile.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "plim-host/Options/Options.h"

namespace plim_host {

using PlimProtocol::MessageKind;

Event agentSeen(AgentSight sight) {
  return {"agent", [sight = std::move(sight)](Host& host) {
            host.lastAgent = {sight, Base::monotonicClock().now()};
            if (sight.waitingUntil || sight.reading) return;
            host.broadcast(MessageKind::agentActed, PlimProtocol::JSONWire::encode(sight.acted));
            host.agentLines.insert(host.agentLines.begin(), {Base::Date::now(), sight.acted});
            size_t kept = static_cast<size_t>(host.policy.menuAgentLines);
            if (host.agentLines.size() > kept) host.agentLines.resize(kept);
          }};
}

void stopAgents(Host& host, bool stopped, std::string_view who) {
  if (host.agentsStopped == stopped) return;
  host.agentsStopped = stopped;
  logLine(std::string("agents ") + (stopped ? "stopped" : "go on") + " by " + std::string(who));
  host.core.stopAgents(stopped);
  host.confirmer.forgetUnused();
  StopFile::save(stopped);
  host.broadcast(MessageKind::agentsStopped, PlimProtocol::JSONWire::encode(PlimProtocol::AgentsStopped{stopped}));
  refreshOptions(host);
}

}  // namespace plim_host
