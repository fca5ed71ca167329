#pragma once

#include "Desktop/Windows/Windows.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

/// The application windows that the manager looks after, then menus, tips and notices, from front to back.
std::vector<xcb_window_t> listedWindows(X11::Connection& connection);

/// What is known of each window, without those that are gone, lie in the background or let every click through.
std::vector<Window> readWindows(X11::Connection& connection, const std::vector<xcb_window_t>& numbers);

/// How far the frame reaches beyond the window that the program knows; negative where the program itself draws a shadow
/// around what a person sees as the window.
struct Margins {
  double left = 0, right = 0, top = 0, bottom = 0;
};
Margins marginsOf(X11::Connection& connection, xcb_window_t window);

}  // namespace Desktop
