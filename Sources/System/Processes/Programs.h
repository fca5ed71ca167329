#pragma once

#include <sys/types.h>

#include <string>
#include <string_view>
#include <vector>

#include "Base/Files/Files.h"

namespace System {

/// Whether a process of this user runs that file, by whatever name.
bool runs(pid_t process, const Base::Path& program);
/// The same, also when it runs a copy.
bool runsCopyOf(pid_t process, const Base::Path& program);
/// Whether another file, or none, is now where this process's program was.
bool isReplaced();
/// The program of a process; empty when it cannot be told.
Base::Path programOf(pid_t process);
/// Who started the process, who started that one, and so on. Whoever lost its parent has the system's for one.
std::vector<pid_t> ancestorsOf(pid_t process);
/// It was started by a program of that name, at whatever remove.
bool isStartedBy(pid_t process, std::string_view program);
/// It was started by a shell command of an agent, at whatever remove.
bool isInAgentShell(pid_t process);
/// Another program of plim's, from the same build or the same application as the running one.
Base::Path companion(const std::string& name);

}  // namespace System
