#include "Desktop/X11/Pointer.h"

#include <xcb/xtest.h>

#include <algorithm>
#include <cmath>

#include "Base/Threads/Moment.h"
#include "Base/Threads/Within.h"

namespace Desktop::X11 {
namespace {

int16_t whole(double place) { return static_cast<int16_t>(std::clamp(std::floor(place), 0.0, 32767.0)); }

}  // namespace

void movePointer(Connection& connection, Point to) {
  Base::Moment::changes();
  xcb_test_fake_input(connection, XCB_MOTION_NOTIFY, false, XCB_CURRENT_TIME, connection.root(), whole(to.x),
                      whole(to.y), 0);
}

bool reachesWithPointer(Connection& connection, Point to) {
  movePointer(connection, to);
  // It stands still for a moment after a press, until the window manager has dealt with that.
  constexpr double patience = 0.5, step = 0.005;
  return Base::within(patience, step, [&] {
    auto now = X11_ASK(connection, query_pointer, connection.root());
    // The edges of the screen are as near as one comes to what lies on them.
    return !now || (std::abs(now->root_x - whole(to.x)) <= 1 && std::abs(now->root_y - whole(to.y)) <= 1);
  });
}

void awaitPresses(Connection& connection) {
  constexpr double patience = 0.5, step = 0.001;
  constexpr uint16_t buttons = XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3;
  // What is held up behind the press, its release too, does not count yet.
  Base::within(patience, step, [&] {
    const auto now = X11_ASK(connection, query_pointer, connection.root());
    return !now || !(now->mask & buttons);
  });
}

}  // namespace Desktop::X11
