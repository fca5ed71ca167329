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

void PictureFlow::begin(bool isFar) {
  Base::Monitor::Hold hold(monitor_);
  share_ = isFar ? smallFirst : 1;
  judgedAt_ = changedAt_ = Base::monotonicClock().now();
  waited_ = 0;
  growsAfter_ = firstGrowth;
}

void PictureFlow::sent(Links links, bool someFellBehind) {
  Base::Monitor::Hold hold(monitor_);
  fellBehind_ |= someFellBehind;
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

double PictureFlow::waitForRoom() {
  const Base::Clock& clock = Base::monotonicClock();
  const double began = clock.now();
  Links links;
  {
    Base::Monitor::Hold hold(monitor_);
    hold.wait(clock, began + longestWait, [&]() HOLDING(monitor_) { return underWay_ <= 1 || ended_; });
    links = links_;
  }
  const double end = began + (links.size() > 1 ? longestForMany : longestWait);
  const auto isFull = [](const auto& each) {
    const auto link = each.lock();
    return link && (link->backlogBytes() > aboutOnePicture || link->owesKeyframe());
  };
  while (std::ranges::any_of(links, isFull) && clock.now() < end && Base::pause(clock, look)) {
  }
  Base::Monitor::Hold hold(monitor_);
  judge(clock.now(), clock.now() - began);
  return share_;
}

/// Each change costs a keyframe, so they are rare.
void PictureFlow::judge(double now, double waited) {
  constexpr double span = 1, soon = 5, least = 0.125;
  waited_ += waited;
  if (now - judgedAt_ < span) return;
  const double busy = waited_ / (now - judgedAt_);
  const bool isFull = busy > 0.6 || std::exchange(fellBehind_, false);
  judgedAt_ = now;
  waited_ = 0;
  double wanted = share_;
  if (isFull) {
    wanted = std::max(least, share_ / 2);
    // The line does not carry more than before: the next try is later.
    if (std::exchange(grew_, false) && now - changedAt_ < soon) growsAfter_ *= 2;
  } else if (share_ < 1 && busy < 0.2 && now - changedAt_ > growsAfter_) {
    wanted = share_ * 2;
    grew_ = true;
  }
  if (wanted != share_) changedAt_ = now;
  share_ = wanted;
}

}  // namespace plim_host
