#include "plim-host/Start/OneHost.h"

#include "Base/Threads/Monitor.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {

constexpr double secondsToEnd = 5;  // for one that was just asked to end

std::optional<Base::FileLock> holdFolder() {
  const Base::Path folder = PlimCore::PlimFolder::path();
  const Base::Clock& clock = Base::monotonicClock();
  const double until = clock.now() + secondsToEnd;
  try {
    while (clock.now() < until) {
      if (auto lock = Base::FileLock::ifFree(folder / "host.lock")) return lock;
      Base::pause(clock, 0.05);
    }
  } catch (const Base::FileError& error) {
    logLine(std::string("host.lock: ") + error.what() + " Another host would not be noticed.");
    return std::nullopt;
  }
  fail("another plim-host works with the files in " + folder.string() +
       "; end it first, or give this one another HOME");
}

}  // namespace plim_host
