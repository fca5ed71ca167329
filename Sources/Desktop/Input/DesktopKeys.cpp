#include "Desktop/Input/DesktopKeys.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

constexpr uint16_t own = 0xf000;  // the codes are this and the shortcut's number
constexpr int showDesktop = 36, previousDesktop = 79, nextDesktop = 81;

uint32_t rootNumber(X11::Connection& x, std::string_view property) {
  return X11::Property(x, x.root(), property).number().value_or(0);
}

void askRoot(X11::Connection& x, std::string_view message, uint32_t value) {
  X11::askManager(x, x.root(), message, {value, XCB_CURRENT_TIME});
}

bool isHidden(X11::Connection& x, xcb_window_t window) {
  return std::ranges::count(X11::Property(x, window, "_NET_WM_STATE").numbers(), x.atom("_NET_WM_STATE_HIDDEN")) > 0;
}

/// Dialogs come and go with the windows that they belong to.
std::vector<xcb_window_t> mainWindows(X11::Connection& x) {
  std::vector<xcb_window_t> windows = X11::managedWindows(x);
  std::erase_if(windows, [&](xcb_window_t each) {
    const xcb_atom_t normal = x.atom("_NET_WM_WINDOW_TYPE_NORMAL");
    return X11::Property(x, each, "_NET_WM_WINDOW_TYPE").number().value_or(normal) != normal ||
           X11::Property(x, each, "WM_TRANSIENT_FOR").number().value_or(0) != 0;
  });
  return windows;
}

}  // namespace

std::vector<HotKey> desktopKeys(X11::Connection* x) {
  std::vector<HotKey> keys;
  for (int id : {32, 33, 36, 79, 81, 108, 110, 115, 160, 173}) {
    std::string_view needs = id == showDesktop                            ? "_NET_SHOWING_DESKTOP"
                             : id == previousDesktop || id == nextDesktop ? "_NET_CURRENT_DESKTOP"
                                                                          : "";
    if (x && !needs.empty() && X11::managerKnows(*x, needs)) {
      keys.push_back({id, true, static_cast<uint16_t>(own + id), 0});
    } else {
      keys.push_back({id, false, 0xffff, 0});
    }
  }
  return keys;
}

bool isDesktopKey(uint16_t code) {
  return code == own + showDesktop || code == own + previousDesktop || code == own + nextDesktop;
}

/// GNOME no longer shows the desktop once another window comes up, as ours do, and leaves those that it hid minimized.
void DesktopKeys::showDesktop(X11::Connection& x) {
  const std::vector<xcb_window_t> before = std::exchange(hidden_, {}), now = mainWindows(x);
  if (rootNumber(x, "_NET_SHOWING_DESKTOP")) return askRoot(x, "_NET_SHOWING_DESKTOP", 0);
  std::vector<xcb_window_t> left;
  for (xcb_window_t each : before) {
    if (std::ranges::count(now, each) > 0) left.push_back(each);
  }
  if (!left.empty() && std::ranges::all_of(left, [&](xcb_window_t each) { return isHidden(x, each); })) {
    // Some managers keep minimized windows mapped, and bring back none that is mapped again.
    constexpr uint32_t fromPager = 2;
    for (xcb_window_t each : left | std::views::reverse) {
      X11::askManager(x, each, "_NET_ACTIVE_WINDOW", {fromPager, XCB_CURRENT_TIME, 0});
    }
    return;
  }
  std::ranges::copy_if(now, std::back_inserter(hidden_), [&](xcb_window_t each) { return !isHidden(x, each); });
  askRoot(x, "_NET_SHOWING_DESKTOP", 1);
}

void DesktopKeys::press(X11::Connection& x, uint16_t code) {
  if (code == own + Desktop::showDesktop) return showDesktop(x);
  uint32_t now = rootNumber(x, "_NET_CURRENT_DESKTOP"), count = rootNumber(x, "_NET_NUMBER_OF_DESKTOPS");
  if (code == own + previousDesktop && now > 0) askRoot(x, "_NET_CURRENT_DESKTOP", now - 1);
  if (code == own + nextDesktop && now + 1 < count) askRoot(x, "_NET_CURRENT_DESKTOP", now + 1);
}

}  // namespace Desktop
