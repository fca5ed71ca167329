#include "plim-host/Loop/StopPresses.h"

#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Settings/StopFile.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {

Event StopPresses::press(Event event) {
  event.handle = [share = waiting_, handle = std::move(event.handle)](Host& host) { handle(host); };
  worker_.post([this] { core_.stopAgents(true); });
  keep(true);
  return event;
}

void StopPresses::keep(bool stopped) {
  worker_.post([stopped] { StopFile::save(stopped); });
}

std::shared_ptr<StopPresses> stopPresses(PlimCore::SessionCore& core) { return std::make_shared<StopPresses>(core); }

}  // namespace plim_host
