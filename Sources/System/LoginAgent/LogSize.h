#pragma once

#include <cstdint>

#include "Base/Files/Files.h"

namespace System {

/// Keeps a log that a program appends to below a size: once it is larger, what it holds goes into a file beside it,
/// "<name>.old", in place of what was there. What is written meanwhile can get lost.
void keepLogBelow(const Base::Path& log, uintmax_t most);

}  // namespace System
