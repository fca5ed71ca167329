#include "plim-host/OwnWindows/ExitWatch.h"

#include <cstdio>
#include <cstdlib>
#include <utility>

#include "Base/Threads/Monitor.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {
namespace {

struct Last {
  Base::Monitor lock;
  std::function<void()> end GUARDED_BY(lock);
};
/// Never destroyed: it is used while the process ends.
Last& last() {
  static auto* const last = new Last;
  return *last;
}

void set(std::function<void()> end) {
  Base::Monitor::Hold hold(last().lock);
  last().end = std::move(end);
}

void endWell() {
  std::function<void()> end;
  {
    Base::Monitor::Hold hold(last().lock);
    end = std::exchange(last().end, nullptr);
  }
  if (!end) return;
  end();
  finishLog();
  std::fflush(nullptr);
  std::_Exit(0);  // the host's threads still use what a usual exit takes down
}

/// What belongs to the thread that ends the process goes first, while all that the others use is there.
struct First {
  ~First() { endWell(); }
};

}  // namespace

ExitWatch::ExitWatch(std::function<void()> end) {
  set(std::move(end));
  static const int isSet = std::atexit(endWell);
  static_cast<void>(isSet);
  [[maybe_unused]] thread_local const First first;
}

ExitWatch::~ExitWatch() { set(nullptr); }

}  // namespace plim_host
