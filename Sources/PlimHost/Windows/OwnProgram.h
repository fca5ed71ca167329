#pragma once

#include <sys/types.h>

namespace plim_host {

/// Whether the process is this program: the host, or what it runs beside itself to show a window. No agent reads or
/// works its windows.
bool isOurs(pid_t process);
/// Throws TargetError for a process that is.
void refuseOurs(pid_t process);

}  // namespace plim_host
