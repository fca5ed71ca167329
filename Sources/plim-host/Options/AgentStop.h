#pragma once

#include <string_view>

namespace plim_host {

struct Host;

/// The switch that stops all agents: holds them back, or lets them go on. `who` asked for it, in the words of the log.
void stopAgents(Host& host, bool stopped, std::string_view who);

}  // namespace plim_host
