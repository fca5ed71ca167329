#include "plim-host/Host/EndWatch.h"

#include <signal.h>

#include "PlimHost/Log/Log.h"
#include "PlimHost/Shell/ShellRun.h"

namespace plim_host {

EndWatch::EndWatch(double seconds) {
  // Signals are for whoever waits for them, and a thread inherits what is blocked.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);
  watch_ = Base::Task("end-watch", [this, seconds] {
    if (!begun_.wait()) return;
    const Base::Clock& clock = Base::monotonicClock();
    const double until = clock.now() + seconds;
    ShellRun::endAll();
    if (Base::pauseUntil(clock, until)) fail("something hangs and does not end; it is left");
  });
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

}  // namespace plim_host
