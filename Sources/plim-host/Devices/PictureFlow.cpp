#include "plim-host/Devices/PictureFlow.h"

#include <algorithm>

#include "Base/Time/Clock.h"
#include "PlimLink/QUICLink.h"

namespace plim_host {
namespace {

constexpr int64_t aboutOnePicture = 24'000;  // bytes
constexpr double longestWait = 1, longestForMany = 0.1, look = 0.003;

}  // namespace

void PictureFlow::encoded() {
  Base::Monitor::Hold hold(monitor_);
  underWay_++;
}

void PictureFlow::sent(Links links) {
  Base::Monitor::Hold hold(monitor_);
  underWay_--;
  links_ = std::move(links);
  hold.changed();
}

void PictureFlow::end() {
  Base::Monitor::Hold hold(monitor_);
  ended_ = true;
  links_.clear();
  hold.changed();
}

void PictureFlow::waitForRoom() {
  const Base::Clock& clock = Base::monotonicClock();
  const double began = clock.now();
  Links links;
  {
    Base::Monitor::Hold hold(monitor_);
    hold.wait(clock, began + longestWait, [&] { return underWay_ <= 1 || ended_; });
    links = links_;
  }
  const double end = began + (links.size() > 1 ? longestForMany : longestWait);
  const auto isFull = [](const auto& each) {
    const auto link = each.lock();
    return link && (link->backlogBytes() > aboutOnePicture || link->owesKeyframe());
  };
  while (std::ranges::any_of(links, isFull) && clock.now() < end && Base::pause(clock, look)) {
  }
}

}  // namespace plim_host
