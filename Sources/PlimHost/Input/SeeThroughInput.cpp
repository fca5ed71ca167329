#include "PlimHost/Input/SeeThroughInput.h"

#include <utility>

#include "Desktop/Windows/Windows.h"

namespace plim_host {

bool SeeThroughInput::button(Desktop::Point at, Desktop::Button button, bool down, int count) {
  std::shared_ptr<const void> held;
  {
    Base::Monitor::Hold hold(monitor_);
    if (!held_) held_ = through(at);
    held = down ? held_ : std::exchange(held_, nullptr);
  }
  return input_->button(at, button, down, count);
}

bool SeeThroughInput::scroll(std::optional<Desktop::Point> at, double dx, double dy, Scroll how) {
  const std::shared_ptr<const void> held = through(at ? at : input_->pointer());
  return input_->scroll(at, dx, dy, how);
}

std::shared_ptr<const void> SeeThroughInput::through(std::optional<Desktop::Point> at) {
  if (!at) return nullptr;
  std::vector<uint32_t> unseen;
  for (const Desktop::Window& each : windows_.windows(true)) {
    if (!each.frame.contains(*at)) continue;
    if (!isUnseen_(each)) break;
    unseen.push_back(each.number);
  }
  return windows_.letThrough(unseen);
}

}  // namespace plim_host
