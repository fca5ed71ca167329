#pragma once

#include "plim-host/OwnWindows/HostWindows.h"

namespace plim_host {

/// Shows a question and waits for the answer; what the person typed, or missing when they would not. On the main
/// thread.
std::optional<std::string> askOwner(const OwnerQuestion& question);

}  // namespace plim_host
