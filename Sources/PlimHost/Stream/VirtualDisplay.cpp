#include "PlimHost/Stream/VirtualDisplay.h"

#include <algorithm>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Windows/Windows.h"

namespace plim_host {

VirtualDisplay::VirtualDisplay(Desktop::Windows& windows, const std::string& name, int width, int height)
    : windows_(windows), width_(width), height_(height) {
  if (std::vector<std::string> lacking = missing(windows, width, height); !lacking.empty()) {
    throw Failure(lacking.front());
  }
  try {
    id_ = windows_.makeDisplay(name, width, height);
  } catch (const Desktop::DisplayRefused& refused) {
    throw Failure(refused.what());
  }
}

VirtualDisplay::~VirtualDisplay() { windows_.removeDisplay(id_); }

bool VirtualDisplay::online(double timeout) const {
  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + timeout;
  auto isThere = [&](const Desktop::Display& each) {
    return each.id == id_ && each.frame.width == width_ && each.frame.height == height_;
  };
  while (!std::ranges::any_of(windows_.displays(), isThere)) {
    constexpr double step = 0.1;
    if (clock.now() >= end || !Base::pause(clock, step)) return false;
  }
  return true;
}

std::vector<std::string> VirtualDisplay::missing(Desktop::Windows& windows, int width, int height) {
  std::vector<std::string> all = windows.cannotMakeDisplay(width, height);
  for (std::string& each : all) each += " is not in this macOS";
  return all;
}

}  // namespace plim_host
