#pragma once

#include <sys/types.h>

#include "Desktop/Apps/Catalogue.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

/// The path of the file that a process runs. Of one that keeps it to itself, as password prompts do, the name under
/// which it was started; empty when that cannot be told either.
std::string programOf(pid_t pid);

/// Whether the process was started by the other one, or by one that this started.
bool startedBy(pid_t pid, pid_t other);

/// Which installed application a process is, told by how it was started, by what its windows say and by its program, in
/// this order. Null when it is none.
const InstalledApp* installedAppOf(const Catalogue::All& apps, pid_t pid, const std::vector<xcb_window_t>& windows);

/// The same by what one window says.
const InstalledApp* shownAs(const Catalogue::All& apps, xcb_window_t window);

/// Whether the program is that of an installed terminal, whatever its windows say.
bool isTerminal(const Catalogue::All& apps, std::string_view program);

/// An application that was started by its desktop file, and its first process.
struct Launcher {
  const InstalledApp* app = nullptr;
  pid_t pid = 0;
};
/// That from which the process comes: itself, or one that started it in some way.
Launcher launcherOf(const Catalogue::All& apps, pid_t pid);

}  // namespace Desktop
