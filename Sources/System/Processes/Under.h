#pragma once

#include <sys/types.h>

#include <cstdint>
#include <set>

namespace System {

/// Whether one of these processes started it, at whatever remove. What the running program starts is its own alone,
/// though one of them may have started that.
bool isUnder(const std::set<int64_t>& those, pid_t process);

}  // namespace System
