#include "Desktop/Session/Locker.h"

#include <unistd.h>

#include <algorithm>

#include "Desktop/Windows/Displays.h"
#include "Desktop/Windows/WindowList.h"

namespace Desktop {
namespace {

/// Some leave a rim of a pixel.
bool liesOver(const Rectangle& cover, const Rectangle& display) {
  constexpr double rim = 2;
  return cover.x <= display.x + rim && cover.y <= display.y + rim && cover.right() >= display.right() - rim &&
         cover.bottom() >= display.bottom() - rim;
}

/// What the program of a new window does with the keyboard is told to the window that it takes it for.
void listenTo(X11::Connection& x, xcb_window_t window, uint32_t events) {
  xcb_change_window_attributes(x, window, XCB_CW_EVENT_MASK, &events);
}

}  // namespace

bool isKeyboardHeld(X11::Connection& x) {
  // Asked with a window that never shows, so that the question takes nothing from anybody.
  auto answer = X11_ASK(x, grab_keyboard, true, x.hidden(), XCB_CURRENT_TIME, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
  return answer && answer->status == XCB_GRAB_STATUS_ALREADY_GRABBED;
}

bool isHeldByLocker(X11::Connection& x) {
  if (!isKeyboardHeld(x)) return false;
  const std::vector<Display> displays = displaysOf(x);
  return std::ranges::any_of(readWindows(x, listedWindows(x)), [&](const Window& window) {
    return window.layer > 0 && window.onScreen && window.pid != getpid() &&
           std::ranges::any_of(displays, [&](const Display& each) { return liesOver(window.frame, each.frame); });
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
