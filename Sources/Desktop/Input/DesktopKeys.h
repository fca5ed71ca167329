#pragma once

#include "Desktop/Input/Input.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

/// The system's shortcuts for the whole desktop. Those that exist here have key codes of our own, which the window
/// manager's own shortcuts have nothing to do with.
std::vector<HotKey> desktopKeys(X11::Connection* x);

bool isDesktopKey(uint16_t code);

/// What these shortcuts do. Not for several threads at once.
class DesktopKeys {
 public:
  void press(X11::Connection& x, uint16_t code);

 private:
  void showDesktop(X11::Connection& x);

  std::vector<xcb_window_t> hidden_;  ///< by the last "show desktop", from front to back
};

}  // namespace Desktop
