#pragma once

#include <sys/types.h>

namespace System {

/// Seconds since the process was started; 0 when there is none.
double ageOf(pid_t pid);

}  // namespace System
