#pragma once

#include <sys/types.h>

namespace System {

/// Whether an agent's command had the system open an address or a file for the person, which started this program. It
/// is the person's then, unless the command gave it settings of its own.
bool isOpenedForPerson(pid_t process);

}  // namespace System
