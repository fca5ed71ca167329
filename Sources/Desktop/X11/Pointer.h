#pragma once

#include "Desktop/Geometry.h"
#include "Desktop/X11/Connection.h"

namespace Desktop::X11 {

/// Moves the pointer as a mouse would. The server has to have `xcb_test_id`.
void movePointer(Connection& connection, Point to);

/// Moves it and tells whether it came there: some servers keep it on what their monitors show.
bool reachesWithPointer(Connection& connection, Point to);

/// Waits, for a moment at most, until a click has come to its program: a window manager may look at each press first,
/// and keys would overtake it.
void awaitPresses(Connection& connection);

}  // namespace Desktop::X11
