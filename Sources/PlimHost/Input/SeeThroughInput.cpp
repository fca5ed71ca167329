#include "PlimHost/Input/SeeThroughInput.h"

#include <limits>
#include <utility>

#include "Desktop/Windows/Windows.h"

namespace plim_host {
namespace {

/// Window managers hold back a press while they bring a window to the front, and give it on after that, when the button
/// may be up again: for so many seconds.
constexpr double heldBack = 0.2;

}  // namespace

bool SeeThroughInput::button(Desktop::Point at, Desktop::Button button, bool down, int count) {
  {
    Base::Monitor::Hold hold(monitor_);
    if (!isDown_) open(at);
    isDown_ = down;
  }
  const bool done = input_->button(at, button, down, count);
  if (!down) closeSoon();
  return done;
}

bool SeeThroughInput::scroll(std::optional<Desktop::Point> at, double dx, double dy, Scroll how) {
  if (const std::optional<Desktop::Point> over = at ? at : input_->pointer()) {
    Base::Monitor::Hold hold(monitor_);
    open(*over);
  }
  const bool done = input_->scroll(at, dx, dy, how);
  closeSoon();
  return done;
}

/// Lets presses through the windows that lie there unseen.
void SeeThroughInput::open(Desktop::Point at) {
  closes_ = std::numeric_limits<double>::infinity();  // not before this press or turn of the wheel is done
  for (const Desktop::Window& each : windows_.windows(true)) {
    if (!each.frame.contains(at)) continue;
    if (!isUnseen_(each)) break;
    std::shared_ptr<const void>& its = open_[each.number];
    if (!its) its = windows_.letThrough({each.number});
  }
}

void SeeThroughInput::closeSoon() {
  Base::Timer::Alarm earlier;  // ends without the monitor, which its call takes
  Base::Monitor::Hold hold(monitor_);
  if (open_.empty()) return;
  closes_ = Base::monotonicClock().now() + heldBack;
  earlier = std::exchange(closing_, timer_.after(heldBack, [this] {
    Base::Monitor::Hold hold(monitor_);
    if (!isDown_ && Base::monotonicClock().now() >= closes_) open_.clear();
  }));
}

}  // namespace plim_host
