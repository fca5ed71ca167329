#pragma once

#include <stop_token>

#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"

namespace System {

/// Where a wait ends without what it waits for: once the running call or task is stopped, and at a moment if one is
/// given. `Limit()` sets no moment, `Limit::in(5)` one in 5 seconds.
struct Limit {
  const Base::Clock* clock = nullptr;  ///< missing: no moment
  double moment = 0;                   ///< on that clock
  std::stop_token stop = Base::currentStop();

  static Limit in(double seconds, const Base::Clock& clock = Base::monotonicClock()) {
    return {&clock, clock.now() + seconds};
  }

  bool stopped() const { return stop.stop_requested(); }
  bool passed() const { return clock && clock->now() >= moment; }
};

}  // namespace System
