#include "PlimHost/Log/StandingTrouble.h"

#include <map>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {

void logStanding(const std::string& text) {
  constexpr double hour = 3600;
  static Base::Monitor monitor;
  static std::map<std::string, double> told;  // when, in seconds on the monotonic clock
  const double now = Base::monotonicClock().now();
  {
    Base::Monitor::Hold hold(monitor);
    std::erase_if(told, [&](const auto& each) { return now - each.second >= hour; });
    if (!told.emplace(text, now).second) return;
  }
  logLine(text);
}

}  // namespace plim_host
