#include "PlimDevice/Remote/Latency.h"

#include <algorithm>
#include <cmath>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

ClockSync::ClockSync(const CorePolicy& policy) : window_(std::max<int64_t>(policy.clockSyncWindow, 0)) {}

void ClockSync::add(double clientSent, double hostAt, double clientReceived) {
  if (!(clientSent <= clientReceived)) return;
  samples_.push_back({clientReceived - clientSent, hostAt - (clientSent + clientReceived) / 2});
  while (samples_.size() > window_) samples_.pop_front();
}

std::optional<ClockSync::Sample> ClockSync::best() const {
  auto best = std::ranges::min_element(samples_, {}, &Sample::rtt);
  return best == samples_.end() ? std::nullopt : std::optional(*best);
}

std::optional<double> ClockSync::hostTime(double atClient) const {
  auto sample = best();
  return sample ? std::optional(atClient + sample->offset) : std::nullopt;
}

std::optional<LatencySummary> LatencyRecorder::summary() const {
  if (values_.empty()) return std::nullopt;
  std::vector<double> sorted = values_;
  std::ranges::sort(sorted);
  auto rank = [&](double share) {
    auto place = static_cast<size_t>(std::ceil(static_cast<double>(sorted.size()) * share));
    return sorted[std::max<size_t>(place, 1) - 1];
  };
  return LatencySummary{sorted.size(), rank(0.5), rank(0.95), rank(0.99), sorted.back()};
}

}  // namespace PlimCore
