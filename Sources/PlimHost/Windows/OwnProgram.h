#pragma once

#include <sys/types.h>

#include <string_view>

namespace plim_host {

/// This program's name among the applications of the desktop.
inline constexpr std::string_view ownBundleID = "desktop.plim";

/// Whether the process is this program: the host, or what it runs beside itself to show a window.
bool isHost(pid_t process);
/// Whether it is plim-autofill, in whose window the person chooses among the vault's logins.
bool isFilling(pid_t process);
/// Whether it is the agents' browser in the window in which the person has it now. Other windows of the same program
/// are the person's own browser.
bool isLentBrowser(pid_t process);
/// Whether it is one of these. No agent reads or works their windows.
bool isOurs(pid_t process);
/// Throws TargetError for a process that is.
void refuseOurs(pid_t process);

}  // namespace plim_host
