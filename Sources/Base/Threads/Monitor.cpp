#include "Base/Threads/Monitor.h"

namespace Base {

bool pauseUntil(const Clock& clock, double until, std::stop_token stop) {
  Monitor monitor;
  Monitor::Hold hold(monitor);
  hold.wait(
      clock, until, [] { return false; }, stop);
  return !stop.stop_requested();
}

}  // namespace Base
