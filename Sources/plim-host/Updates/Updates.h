#pragma once

#include <cstdint>
#include <optional>

/// The host keeps itself current.
namespace plim_host {

struct Host;

/// The running release; missing where the host does not update itself, since it was built here or started by hand.
std::optional<int64_t> updatedBuild();

/// Looks for new releases from now on.
void beginUpdates(Host& host);
/// Does what is due: looks, downloads or installs.
void updateStep(Host& host);

}  // namespace plim_host
