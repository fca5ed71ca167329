#pragma once

#include "PlimHost/Log/HostLog.h"
#include "plim-host/Loop/Event.h"

namespace plim_host {

/// The person is shown an agent at work.
Event agentSeen(AgentSight sight);

}  // namespace plim_host
