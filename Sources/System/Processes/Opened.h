#pragma once

#include <sys/types.h>

namespace System {

/// Whether an agent's command had the system open an address of the web for the person, which started this program. It
/// is the person's browser then, unless the command gave it settings of its own, or an agent may have chosen since that
/// time what opens addresses.
bool isOpenedForPerson(pid_t process, double since1970);

}  // namespace System
