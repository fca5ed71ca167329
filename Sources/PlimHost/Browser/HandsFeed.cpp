#include "PlimHost/Browser/HandsFeed.h"

#include <algorithm>

namespace plim_host {

void HandsFeed::add(std::string json) {
  Base::Monitor::Hold hold(monitor_);
  last_++;
  events_.push_back(std::move(json));
  if (events_.size() > keep_) events_.pop_front();
  hold.changed();
}

PlimCore::HandsBatch HandsFeed::after(int64_t seq, double wait) {
  Base::Monitor::Hold hold(monitor_);
  if (seq < 0) return {last_, {}};
  // A number that was not given out yet is from an earlier run, so all is new to whoever asks.
  if (seq > last_) seq = 0;
  hold.wait(clock_, clock_.now() + wait, [&]() HOLDING(monitor_) { return last_ > seq && !events_.empty(); });
  PlimCore::HandsBatch batch{std::max(seq, last_), {}};
  auto fresh = static_cast<size_t>(std::min<int64_t>(last_ - seq, std::ssize(events_)));
  for (size_t i = events_.size() - fresh; i < events_.size(); i++) batch.events.push_back({events_[i]});
  return batch;
}

}  // namespace plim_host
