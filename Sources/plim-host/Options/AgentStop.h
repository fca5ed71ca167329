#pragma once

#include <string_view>

namespace PlimProtocol {
struct ChangeOption;
}

namespace plim_host {

struct Host;

/// The switch that stops all agents: holds them back, or lets them go on. `who` asked for it, in the words of the log.
/// Whoever hears the person press "Stop" hands it to `Host.stops` first.
void stopAgents(Host& host, bool stopped, std::string_view who);

/// Whether the person stops all agents with it.
bool stopsAgents(const PlimProtocol::ChangeOption& change);

}  // namespace plim_host
