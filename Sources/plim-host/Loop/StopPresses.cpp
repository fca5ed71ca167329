#include "plim-host/Loop/StopPresses.h"

#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Settings/StopFile.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {

Event StopPresses::press(Event event) {
  event.handle = [share = waiting_, handle = std::move(event.handle)](Host& host) { handle(host); };
  stopping_.post([this] {
    const Base::Monitor::Hold hold(order_);
    if (any()) core_.stopAgents(true);  // else the loop did, and may have let them go on since
  });
  keep(true);
  return event;
}

bool StopPresses::take(bool stopped) {
  {
    const Base::Monitor::Hold hold(order_);
    if (!stopped && any()) return false;
    core_.stopAgents(stopped);
  }
  if (stopped) since_ = Base::monotonicClock().now();
  keep(stopped);
  return true;
}

void StopPresses::keep(bool stopped) {
  saving_.post([stopped] { StopFile::save(stopped); });
}

std::shared_ptr<StopPresses> stopPresses(PlimCore::SessionCore& core) { return std::make_shared<StopPresses>(core); }

}  // namespace plim_host
