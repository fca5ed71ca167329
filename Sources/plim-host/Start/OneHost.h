#pragma once

#include <optional>

#include "Base/Files/Files.h"

namespace plim_host {

/// For as long as this lives, no other host uses plim's folder: each keeps its lists in memory and would write over the
/// other's. Ends the process when another host goes on using it.
std::optional<Base::FileLock> holdFolder();

/// The host that works there now, when somebody started it by hand, such as in a terminal.
std::optional<pid_t> hostByHand();

}  // namespace plim_host
