#include "PlimHost/Stream/VirtualDisplay.h"

#include <algorithm>

#include "Base/Threads/Within.h"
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
  auto isThere = [&](const Desktop::Display& each) {
    return each.id == id_ && each.frame.width == width_ && each.frame.height == height_;
  };
  constexpr double step = 0.1;
  return Base::within(timeout, step, [&] { return std::ranges::any_of(windows_.displays(), isThere); });
}

std::vector<std::string> VirtualDisplay::missing(Desktop::Windows& windows, int width, int height) {
  return windows.cannotMakeDisplay(width, height);
}

}  // namespace plim_host
