#include "plim-host/Options/AgentStop.h"

#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/AgentNotices.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/Options.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/StopPresses.h"
#include "plim-host/Options/Options.h"

namespace plim_host {

void stopAgents(Host& host, bool stopped, std::string_view who) {
  if (host.agentsStopped == stopped) return;
  if (!stopped && who == OwnScreen::who && host.stops->isFresh()) return;
  if (!host.stops->take(stopped)) return;
  host.agentsStopped = stopped;
  logLine(std::string("agents ") + (stopped ? "stopped" : "go on") + " by " + std::string(who));
  host.broadcast(PlimProtocol::MessageKind::agentsStopped,
                 PlimProtocol::JSONWire::encode(PlimProtocol::AgentsStopped{stopped}));
}

bool stopsAgents(const PlimProtocol::ChangeOption& change) { return change.id == "agents" && change.value == "off"; }

}  // namespace plim_host
