#include "Desktop/Input/KeyboardNow.h"

#include <algorithm>

#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

/// Some programs keep the keyboard in a window within theirs, and some managers in the frame around it.
bool liesIn(X11::Connection& x, xcb_window_t focus, xcb_window_t window) {
  if (focus == window) return true;
  if (focus <= XCB_INPUT_FOCUS_POINTER_ROOT || focus == x.root()) return false;
  std::vector<xcb_window_t> all = X11::managedWindows(x);
  all.insert(all.begin(), {focus, window});
  all = X11::outermost(x, std::move(all));
  if (all[0] == all[1]) return true;
  // A list of choices may have it, which no manager looks after.
  if (std::find(all.begin() + 2, all.end(), all[0]) != all.end()) return false;
  const std::vector<pid_t> processes = X11::processesOf(x, {focus, window});
  return processes[0] > 0 && processes[0] == processes[1];
}

}  // namespace

Keyboard keyboardNow(X11::Connection& x) {
  X11::Property active(x, x.root(), "_NET_ACTIVE_WINDOW");
  const auto asked = xcb_get_input_focus(x);
  Keyboard now{.held = X11::isKeyboardHeld(x)};
  const auto focus = X11_TAKE(x, get_input_focus, asked);
  if (focus) now.focus = focus->focus;
  const xcb_window_t window = active.number().value_or(XCB_NONE);
  if (window != XCB_NONE && liesIn(x, now.focus, window)) now.window = window;
  return now;
}

bool isStillAt(X11::Connection& x, const Keyboard& there) {
  const auto asked = xcb_get_input_focus(x);
  const bool held = X11::isKeyboardHeld(x);
  const auto focus = X11_TAKE(x, get_input_focus, asked);
  return focus && focus->focus == there.focus && held == there.held;
}

}  // namespace Desktop
