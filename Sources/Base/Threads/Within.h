#pragma once

#include "Base/Threads/Monitor.h"

namespace Base {

/// Looks again and again, for no more than `seconds`; whether it held in the end. Only for what tells nobody that it
/// has changed.
template <class Holds>
bool within(double seconds, double step, Holds holds) {
  const Clock& clock = monotonicClock();
  const double end = clock.now() + seconds;
  while (!holds()) {
    if (clock.now() >= end || !pause(clock, step)) return false;
  }
  return true;
}

}  // namespace Base
