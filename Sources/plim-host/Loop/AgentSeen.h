#pragma once

#include "Base/Time/Date.h"
#include "PlimHost/Log/HostLog.h"
#include "PlimProtocol/Messages/AgentNotices.h"
#include "plim-host/Loop/Event.h"

namespace plim_host {

/// What an agent did last, as the loop saw it.
struct LastAgent {
  AgentSight sight;
  double at = 0;  ///< seconds on the monotonic clock
};

struct AgentLine {
  Base::Date at;
  PlimProtocol::AgentActed acted;
};

/// The person is shown an agent at work.
Event agentSeen(AgentSight sight);

}  // namespace plim_host
