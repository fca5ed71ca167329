#pragma once

#include "plim-host/OwnWindows/MenuWindows.h"

/// What the panel and the pill show of the host's state.
namespace plim_host {

struct Host;

/// `now` is on the monotonic clock, here and below.
MenuPage menuPage(const Host& host, double now);

/// That devices cannot connect, and why.
PlimWords::Phrase portTaken(uint16_t port);

/// Seconds for which the last deed of an agent still counts as work, or for which it waits for the person; 0 when none
/// does.
double agentAtWork(const Host& host, double now);

/// Missing when there is nothing to tell. `stoppedAt`: when the person stopped the agents, if they are.
std::optional<PillLook> pillLook(const Host& host, std::optional<double> stoppedAt, double now);

}  // namespace plim_host
