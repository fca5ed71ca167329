#include "plim-host/Devices/DeviceSessions.h"

#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/SessionMessages.h"

namespace plim_host {

void deviceHeard(Host&, const DeviceLine::Link& link, const PlimLink::LinkEvent& event) {
  const auto* opened = event.get<PlimLink::LinkEvent::Opened>();
  if (!opened) return;
  logLine("device turned away, key " + opened->peerKey.value_or("none") + ": this version works with none");
  link->sendControl(PlimProtocol::MessageKind::goodbye,
                    PlimProtocol::JSONWire::encode(
                        PlimProtocol::Goodbye{.reason = PlimProtocol::Goodbye::unsupported, .reconnect = false}));
  link->close();
}

}  // namespace plim_host
