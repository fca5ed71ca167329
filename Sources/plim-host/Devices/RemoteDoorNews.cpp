#include "plim-host/Devices/RemoteDoorNews.h"

#include "PlimProtocol/Messages/JSONWire.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {
namespace {

using PlimProtocol::MessageKind;
using PlimProtocol::JSONWire::encode;

double now() { return Base::monotonicClock().now(); }

PlimProtocol::RemoteDoor state(const Host& host) {
  const PlimCore::RemoteDoorWatch& door = host.remoteDoor;
  return {door.open, door.signIns, door.active(now(), host.policy), door.client};
}

/// Tells every device what is new; false when nothing is.
bool changed(Host& host) {
  const PlimProtocol::RemoteDoor fresh = state(host);
  if (host.remoteDoorTold == fresh) return false;
  host.remoteDoorTold = fresh;
  host.broadcast(MessageKind::remoteDoor, encode(fresh));
  return true;
}

}  // namespace

Event remoteCalled(std::optional<std::string> client) {
  return {"remoteCalled", [client = std::move(client)](Host& host) {
            PlimCore::RemoteDoorWatch& door = host.remoteDoor;
            if (!door.active(now(), host.policy)) door.signIns = host.countSignIns();
            door.called(client, now());
            changed(host);
          }};
}

void sendRemoteDoor(Host& host, const Client& client) {
  if (host.remoteDoor.open) host.remoteDoor.signIns = host.countSignIns();
  if (!changed(host)) client.send(MessageKind::remoteDoor, encode(state(host)));
}

void lookAtRemoteDoor(Host& host) {
  if (host.remoteDoorTold && host.remoteDoorTold->active) changed(host);
}

}  // namespace plim_host
