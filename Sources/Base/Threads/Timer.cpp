#include "Base/Threads/Timer.h"

#include <algorithm>
#include <limits>

namespace Base {

void Timer::Alarm::cancel() {
  Timer* timer = std::exchange(timer_, nullptr);
  if (!timer) return;
  Monitor::Hold hold(timer->monitor_);
  timer->entries_.erase(id_);
  if (timer->thread_ == std::this_thread::get_id()) return;
  hold.wait([&]() HOLDING(timer->monitor_) { return timer->calling_ != id_; }, std::stop_token());
}

Timer::Alarm Timer::at(double moment, std::function<void()> call) {
  Monitor::Hold hold(monitor_);
  entries_.emplace(++last_, Entry{moment, std::move(call)});
  hold.changed();
  return Alarm(this, last_);
}

void Timer::run() {
  std::stop_token stop = currentStop();
  Monitor::Hold hold(monitor_);
  thread_ = std::this_thread::get_id();
  while (!stop.stop_requested()) {
    auto next = std::ranges::min_element(entries_, {}, [](const auto& entry) { return entry.second.moment; });
    double moment = next == entries_.end() ? std::numeric_limits<double>::infinity() : next->second.moment;
    if (clock_.now() < moment) {
      uint64_t known = last_;
      hold.wait(
          clock_, moment, [&]() HOLDING(monitor_) { return last_ != known; }, stop);
      continue;
    }
    calling_ = next->first;
    std::function<void()> call = std::move(next->second.call);
    entries_.erase(next);
    hold.away([&] {
      runGuarded("timer", call);
      call = nullptr;
    });
    calling_ = 0;
    hold.changed();
  }
}

}  // namespace Base
