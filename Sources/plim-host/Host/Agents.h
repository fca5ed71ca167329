#pragma once

#include <string_view>

#include "plim-host/Host/Host.h"

/// What the person sees of agents at work, and the switch that stops them all.
namespace plim_host {

Event agentSeen(AgentSight sight);

/// Holds all agents back, or lets them go on. `who` asked for it, in the words of the log.
void stopAgents(Host& host, bool stopped, std::string_view who);

}  // namespace plim_host
