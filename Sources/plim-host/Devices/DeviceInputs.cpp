#include "plim-host/Devices/DeviceInputs.h"

#include "PlimHost/Log/Log.h"

namespace plim_host {

void DeviceInputs::put(const Move& move) {
  {
    Base::Monitor::Hold hold(monitor_);
    if (!waiting_.empty() && waiting_.back().move && waiting_.back().stop == Base::currentStop()) {
      waiting_.back().move = move;
      return;
    }
  }
  add({.name = "pointer", .move = move});
}

void DeviceInputs::put(const Scroll& scroll) {
  {
    Base::Monitor::Hold hold(monitor_);
    Scroll* last = !waiting_.empty() && waiting_.back().scroll ? &*waiting_.back().scroll : nullptr;
    if (last && last->phase == scroll.phase && waiting_.back().stop == Base::currentStop()) {
      last->dx += scroll.dx;
      last->dy += scroll.dy;
      last->x = scroll.x;
      last->y = scroll.y;
      return;
    }
  }
  add({.name = "scroll", .scroll = scroll});
}

void DeviceInputs::put(std::string_view name, std::function<void()> work) {
  add({.name = name, .work = std::move(work)});
}

void DeviceInputs::add(Input input) {
  {
    Base::Monitor::Hold hold(monitor_);
    waiting_.push_back(std::move(input));
  }
  worker_.post([this] { carryOutNext(); });
}

void DeviceInputs::dropWaiting() {
  Base::Monitor::Hold hold(monitor_);
  waiting_.clear();
}

void DeviceInputs::carryOutNext() {
  std::optional<Input> next;
  {
    Base::Monitor::Hold hold(monitor_);
    if (waiting_.empty()) return;  // they were dropped
    next = std::move(waiting_.front());
    waiting_.pop_front();
  }
  if (next->stop.stop_requested()) return;
  const auto scope = Base::stoppingWith(next->stop);
  try {
    if (next->move) return hands_.move(*next->move);
    if (next->scroll) return hands_.scroll(*next->scroll);
    next->work();
  } catch (const std::exception& error) {
    logLine(std::string(next->name) + ": " + error.what());
  }
}

}  // namespace plim_host
