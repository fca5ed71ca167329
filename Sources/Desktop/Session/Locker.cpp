#include "Desktop/Session/Locker.h"

#include <unistd.h>

#include <algorithm>

#include "Desktop/Windows/Displays.h"
#include "Desktop/Windows/WindowList.h"
#include "Desktop/X11/Clients.h"

namespace Desktop {
namespace {

/// What the program of a new window does with the keyboard is told to the window that it takes it for.
void listenTo(X11::Connection& x, xcb_window_t window, uint32_t events) {
  xcb_change_window_attributes(x, window, XCB_CW_EVENT_MASK, &events);
}

}  // namespace

bool isHeldByLocker(X11::Connection& x) {
  if (!X11::isKeyboardHeld(x)) return false;
  const std::vector<Display> displays = displaysOf(x);
  return std::ranges::any_of(readWindows(x, listedWindows(x)), [&](const Window& window) {
    return window.layer > 0 && window.onScreen && window.pid != getpid() && coversOne(window.frame, displays);
  });
}

LockerWatch::LockerWatch(std::function<void()> locked)
    : locked_(std::move(locked)), task_("locker", [this] { watch(); }) {}

void LockerWatch::watch() const {
  const std::shared_ptr<X11::Connection> x = X11::Connection::open();
  if (!x) return;
  listenTo(*x, x->root(), XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_FOCUS_CHANGE);
  const std::stop_token stop = Base::currentStop();
  bool held = false;
  while (!stop.stop_requested() && x->alive()) {
    const auto event = x->waitForEvent(X11::Connection::Moment::max(), stop);
    if (!event) continue;
    const int kind = event->response_type & 0x7F;
    if (kind == XCB_MAP_NOTIFY) {
      const auto& mapped = reinterpret_cast<const xcb_map_notify_event_t&>(*event);
      if (!mapped.override_redirect) continue;
      listenTo(*x, mapped.window, XCB_EVENT_MASK_FOCUS_CHANGE);
    } else if (kind != XCB_UNMAP_NOTIFY && kind != XCB_FOCUS_IN && kind != XCB_FOCUS_OUT) {
      continue;
    }
    const bool before = std::exchange(held, isHeldByLocker(*x));
    if (held && !before) locked_();
  }
}

}  // namespace Desktop
