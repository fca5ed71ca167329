#include "System/Loop.h"

#include <span>

#include "System/Poll.h"

namespace System {

void Loop::end() {
  {
    Base::Monitor::Hold hold(monitor_);
    ended_ = true;
  }
  waker_.wake();
  task_.join();
  std::vector<Work> left;  // may call here while it goes
  Base::Monitor::Hold hold(monitor_);
  left.swap(posted_);
}

bool Loop::post(Work work) {
  {
    Base::Monitor::Hold hold(monitor_);
    if (ended_) return false;
    posted_.push_back(std::move(work));
    if (posted_.size() > 1) return true;
  }
  waker_.wake();  // not before the loop can have the lock
  return true;
}

void Loop::wakeAt(double moment, Work due) {
  moment_ = moment;
  due_ = std::move(due);
}

void Loop::run() {
  const auto ended = [this] {
    Base::Monitor::Hold hold(monitor_);
    return ended_;
  };
  while (!ended()) {
    if (rest_) Base::runGuarded("loop", rest_);
    wait();
    doPosted();
    doDue();
  }
  watched_.clear();
  due_ = rest_ = nullptr;
}

void Loop::wait() {
  std::vector<pollfd> all{{waker_.descriptor(), POLLIN, 0}};
  for (const auto& [descriptor, ready] : watched_) all.push_back({descriptor, POLLIN, 0});
  Limit limit{.stop = {}};
  if (moment_ < never) {
    limit.clock = &Base::monotonicClock();
    limit.moment = moment_;
  }
  if (waitFor(all, limit) != Woken::ready) return;
  if (all.front().revents) waker_.forget();  // also when what it was for has been done meanwhile
  for (const pollfd& each : std::span(all).subspan(1)) {
    if (!each.revents) continue;
    // What is called may forget any descriptor, its own too.
    auto found = watched_.find(each.fd);
    if (found != watched_.end()) Base::runGuarded("loop", *std::shared_ptr(found->second));
  }
}

void Loop::doPosted() {
  std::vector<Work> now;
  {
    Base::Monitor::Hold hold(monitor_);
    if (ended_) return;
    now.swap(posted_);
  }
  for (const Work& each : now) Base::runGuarded("loop", each);
}

void Loop::doDue() {
  if (Base::monotonicClock().now() < moment_) return;
  moment_ = never;
  Base::runGuarded("loop", std::exchange(due_, nullptr));
}

}  // namespace System
