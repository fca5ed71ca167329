#pragma once

#include <sys/types.h>

#include <initializer_list>

#include "Desktop/X11/Connection.h"

/// What concerns the windows of programs and the window manager that looks after them.
namespace Desktop::X11 {

/// The windows that the manager looks after, from front to back.
std::vector<xcb_window_t> managedWindows(Connection& connection);

/// The window that has the keyboard; missing when none has or no manager runs.
std::optional<xcb_window_t> activeWindow(Connection& connection);

/// Whether a program has taken the keyboard for itself.
bool isKeyboardHeld(Connection& connection);

/// For each window the one directly on the root that holds it, which is its frame under most managers, or itself.
std::vector<xcb_window_t> outermost(Connection& connection, std::vector<xcb_window_t> windows);

/// The process behind each window, as the server knows it; 0 for one on another machine.
std::vector<pid_t> processesOf(Connection& connection, const std::vector<xcb_window_t>& windows);

/// The processes of all programs that are connected.
std::vector<pid_t> allProcesses(Connection& connection);

/// Asks the window manager for something: a client message about `window`, in the name of a pager.
void askManager(Connection& connection, xcb_window_t window, std::string_view message,
                std::initializer_list<uint32_t> data);

/// Whether the running window manager says that it knows `name`.
bool managerKnows(Connection& connection, std::string_view name);

/// Waits until the program behind a window has taken note of all that was sent to it before. False when it did not in
/// time; true at once for one that cannot say so.
bool hasCaughtUp(Connection& connection, xcb_window_t window, std::chrono::steady_clock::duration patience);

/// The same for the window manager, which takes some keys for itself.
bool managerHasCaughtUp(Connection& connection, std::chrono::steady_clock::duration patience);

}  // namespace Desktop::X11
