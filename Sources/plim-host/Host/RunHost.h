#pragma once

#include "plim-host/Start/CommandLine.h"

namespace plim_host {

/// Builds the host's services, serves until the process is asked to end, and stops them in the reverse order.
void runHost(const Launch& launch);

}  // namespace plim_host
