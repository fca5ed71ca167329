#include "plim-host/Host/EndWatch.h"

#include "Base/Threads/Monitor.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Shell/ShellRun.h"

namespace plim_host {

void EndWatch::begin() {
  std::call_once(once_, [this] {
    watch_ = Base::Task("end-watch", [seconds = seconds_] {
      const Base::Clock& clock = Base::monotonicClock();
      const double until = clock.now() + seconds;
      ShellRun::endAll();
      if (Base::pauseUntil(clock, until)) fail("something hangs and does not end; it is left");
    });
  });
}

}  // namespace plim_host
