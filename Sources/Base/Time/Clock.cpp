#include "Base/Time/Clock.h"

#include <time.h>

#include <algorithm>

#include "Base/Time/Date.h"

namespace Base {
namespace {

using std::chrono::duration;
using std::chrono::duration_cast;
using std::chrono::steady_clock;

double read(clockid_t id) {
  timespec time{};
  clock_gettime(id, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

/// A far moment stays within what the standard clock can hold.
steady_clock::time_point inSeconds(double seconds) {
  return steady_clock::now() + duration_cast<steady_clock::duration>(duration<double>(std::clamp(seconds, 0.0, 1e8)));
}

class Monotonic : public Clock {
 public:
  double now() const override { return read(CLOCK_MONOTONIC); }
  steady_clock::time_point lookAgain(double until) const override { return inSeconds(until - now()); }
};

/// Real waits stand still while the machine sleeps, so they are short enough to notice that it slept.
class SinceBoot : public Clock {
 public:
  double now() const override { return read(CLOCK_BOOTTIME); }
  steady_clock::time_point lookAgain(double until) const override { return inSeconds(std::min(until - now(), 5.0)); }
};

class System : public WallClock {
 public:
  double since1970() const override { return Date::now().since1970; }
};

}  // namespace

const Clock& monotonicClock() {
  static const Monotonic clock;
  return clock;
}

const Clock& bootClock() {
  static const SinceBoot clock;
  return clock;
}

const WallClock& systemWallClock() {
  static const System clock;
  return clock;
}

}  // namespace Base
