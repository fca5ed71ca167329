#include "PlimHost/Log/HostRunFile.h"

#include <unistd.h>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"

namespace plim_host::HostRunFile {
namespace {

using PlimCore::HostRunMark;

struct Mark {
  Base::Monitor lock;
  std::optional<HostRunMark> mine GUARDED_BY(lock);  // as the file
};
Mark& mark() {
  static auto* const mark = new Mark;  // a run that fails marks its end at any time
  return *mark;
}

Base::JSONFile<HostRunMark> file() { return PlimCore::PlimFolder::file<HostRunMark>("host-run.json"); }

template <class Change>
void change(Change change) {
  Base::Monitor::Hold hold(mark().lock);
  std::optional<HostRunMark>& mine = mark().mine;
  if (!mine) return;
  change(*mine);
  try {
    file().write(*mine, Base::Flush::later);  // a lost mark is no harm
  } catch (const std::exception& error) {
    logLine(std::string("pulse: host-run.json not written (") + error.what() + ")");
  }
}

}  // namespace

std::optional<HostRunMark> last() {
  try {
    return file().read();
  } catch (const std::exception& error) {
    logLine(std::string("pulse: host-run.json unreadable (") + error.what() + "); how the last run ended is not known");
    return std::nullopt;
  }
}

std::optional<HostRunMark> begin(double now) {
  std::optional<HostRunMark> before = last();
  {
    Base::Monitor::Hold hold(mark().lock);
    mark().mine = HostRunMark{.pid = getpid()};
  }
  change([&](HostRunMark& mine) { mine.started = mine.lastAlive = now; });
  return before;
}

void alive(double now) {
  change([&](HostRunMark& mine) { mine.lastAlive = now; });
}

void ended(HostRunMark::End end) {
  change([&](HostRunMark& mine) { mine.end = std::move(end); });
}

}  // namespace plim_host::HostRunFile
