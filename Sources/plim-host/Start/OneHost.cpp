#include "plim-host/Start/OneHost.h"

#include "Base/Threads/Monitor.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/HostRunFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Windows/OwnProgram.h"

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

std::optional<pid_t> hostByHand() {
  try {
    if (Base::FileLock::ifFree(PlimCore::PlimFolder::path() / "host.lock")) return std::nullopt;
  } catch (const Base::FileError&) {
    return std::nullopt;
  }
  const std::optional<PlimCore::HostRunMark> mark = HostRunFile::last();
  const bool isOne = mark && isHost(mark->pid) && ServiceCommands::status().pid != mark->pid;
  return isOne ? std::optional<pid_t>(mark->pid) : std::nullopt;
}

}  // namespace plim_host
