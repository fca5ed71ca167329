#pragma once

#include <algorithm>
#include <cmath>

namespace PlimCore {

/// Waits between tries: each failure doubles the next, up to a limit.
class Backoff {
 public:
  Backoff(double first, double max) : first_(first), max_(max) {}

  static double delay(int failures, double first, double max) { return std::min(max, std::ldexp(first, failures)); }

  /// The wait after one more failure, in seconds.
  double failed() { return delay(failures_++, first_, max_); }
  void succeeded() { failures_ = 0; }

 private:
  double first_, max_;
  int failures_ = 0;
};

}  // namespace PlimCore
