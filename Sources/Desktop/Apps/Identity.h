#pragma once

#include <sys/types.h>

#include "Desktop/Apps/Catalogue.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

/// The path of the file that a process runs; empty when it is gone or another user's.
std::string programOf(pid_t pid);

/// Whether the process was started by the other one, or by one that this started.
bool startedBy(pid_t pid, pid_t other);

/// Which installed application a process is, told by how it was started, by what its windows say and by its program, in
/// this order. Null when it is none.
const InstalledApp* installedAppOf(const Catalogue::All& apps, pid_t pid, const std::vector<xcb_window_t>& windows);

/// The same by what one window says.
const InstalledApp* shownAs(const Catalogue::All& apps, xcb_window_t window);

/// An application that was started by its desktop file, and its first process.
struct Launcher {
  const InstalledApp* app = nullptr;
  pid_t pid = 0;
};
/// That from which the process comes: itself, or one that started it in some way.
Launcher launcherOf(const Catalogue::All& apps, pid_t pid);

}  // namespace Desktop
