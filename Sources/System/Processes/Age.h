#pragma once

#include <sys/types.h>

namespace System {

/// Seconds since the process was started; 0 when there is none.
double ageOf(pid_t pid);
/// Whether there is no such process any more; one of somebody else that is there counts too.
bool hasEnded(pid_t pid);

}  // namespace System
