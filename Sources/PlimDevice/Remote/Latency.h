#pragma once

#include <cstddef>
#include <deque>
#include <optional>
#include <vector>

namespace PlimCore {

struct CorePolicy;

/// Estimates how far the host's clock is ahead of a device's, from messages that go there and back. One unit of time
/// throughout.
class ClockSync {
 public:
  struct Sample {
    double rtt = 0;
    double offset = 0;
    bool operator==(const Sample&) const = default;
  };

  explicit ClockSync(const CorePolicy& policy);

  void add(double clientSent, double hostAt, double clientReceived);
  /// The one with the shortest way; the oldest of several.
  std::optional<Sample> best() const;
  std::optional<double> hostTime(double atClient) const;

 private:
  const size_t window_;
  std::deque<Sample> samples_;  // the oldest first
};

struct LatencySummary {
  size_t count = 0;
  double p50 = 0, p95 = 0, p99 = 0, max = 0;
  bool operator==(const LatencySummary&) const = default;
};
/// Gathers how long things took.
class LatencyRecorder {
 public:
  void record(double value) { values_.push_back(value); }
  void reset() { values_.clear(); }
  /// Missing when there are no values.
  std::optional<LatencySummary> summary() const;

 private:
  std::vector<double> values_;
};

}  // namespace PlimCore
