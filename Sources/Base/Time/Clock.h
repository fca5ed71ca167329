#pragma once

#include <chrono>
#include <utility>

namespace Base {

/// A clock is an argument of whatever reads the time, so that a test can move it. Its readings are seconds that only
/// subtract and compare.
class Clock {
 public:
  virtual ~Clock() = default;
  virtual double now() const = 0;
  /// The latest real moment at which somebody who waits until `until` on this clock has to look at it again.
  virtual std::chrono::steady_clock::time_point lookAgain(double until) const = 0;
};

/// Seconds since 1970.
class WallClock {
 public:
  virtual ~WallClock() = default;
  virtual double since1970() const = 0;
};

/// Counts while the machine is awake: the clock for limits.
const Clock& monotonicClock();
/// Counts on while the machine sleeps.
const Clock& bootClock();
const WallClock& systemWallClock();

}  // namespace Base
