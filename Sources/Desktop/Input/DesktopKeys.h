#pragma once

#include "Desktop/Input/Input.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

/// The system's shortcuts for the whole desktop. Those that exist here have key codes of our own, which the window
/// manager's own shortcuts have nothing to do with.
std::vector<HotKey> desktopKeys(X11::Connection* x);

bool isDesktopKey(uint16_t code);
void pressDesktopKey(X11::Connection& x, uint16_t code);

}  // namespace Desktop
