#include "plim-host/Options/AgentStop.h"

#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/StopFile.h"
#include "PlimProtocol/Messages/AgentNotices.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/Options.h"

namespace plim_host {

void stopAgents(Host& host, bool stopped, std::string_view who) {
  if (host.agentsStopped == stopped) return;
  host.agentsStopped = stopped;
  host.core.stopAgents(stopped);
  StopFile::save(stopped);
  logLine(std::string("agents ") + (stopped ? "stopped" : "go on") + " by " + std::string(who));
  host.broadcast(PlimProtocol::MessageKind::agentsStopped,
                 PlimProtocol::JSONWire::encode(PlimProtocol::AgentsStopped{stopped}));
}

}  // namespace plim_host
