#include "plim-host/Start/StartWatch.h"

#include <fmt/format.h>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {

StartWatch::StartWatch(const PlimCore::Policy& policy)
    : watch_("start-watch", [limit = policy.hostStartSeconds] {
        if (!Base::pause(Base::monotonicClock(), limit)) return;
        fail(fmt::format("the start opened no door in {:.0f} s; ending so the service starts it again", limit));
      }) {}

}  // namespace plim_host
