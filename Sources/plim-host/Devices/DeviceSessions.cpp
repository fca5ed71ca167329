#include "plim-host/Devices/DeviceSessions.h"

#include <algorithm>

#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Log/Log.h"
#include "PlimLink/HostClock.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/SessionMessages.h"

namespace plim_host {

using PlimLink::LinkEvent;
using Link = std::shared_ptr<PlimLink::QUICLink>;
using PlimProtocol::Goodbye;
using PlimProtocol::MessageKind;

namespace {

bool isPaired(const std::optional<std::string>& key) {
  try {
    const PairingStore::Devices devices = PairingStore::devices();
    return key && std::ranges::find(devices, *key, &PlimCore::DeviceRoster::Device::key) != devices.end();
  } catch (const std::exception& problem) {
    logLine(std::string("devices.json: ") + problem.what());
    return false;
  }
}

void opened(const Link& link, const std::optional<std::string>& key) {
  logLine(std::string(isPaired(key) ? "" : "un") + "paired device, key " + key.value_or("none"));
  if (isPaired(key)) {
    link->trust();
    return link->sendControl(MessageKind::tick, "");
  }
  link->sendControl(MessageKind::goodbye,
                    PlimProtocol::JSONWire::encode(Goodbye{.reason = Goodbye::notPaired, .reconnect = false}));
  link->close();
}

}  // namespace

void deviceHeard(Host&, const Link& link, const LinkEvent& event) {
  if (const auto* open = event.get<LinkEvent::Opened>()) return opened(link, open->peerKey);
  const auto* message = event.get<LinkEvent::Control>();
  if (!message) return;
  if (message->kind == MessageKind::goodbye) link->close();
  const auto ping = PlimProtocol::Ping::decode(message->payload);
  if (message->kind == MessageKind::ping && ping) {
    link->sendControl(MessageKind::pong, PlimProtocol::Pong{ping->clientNs, PlimLink::HostClock::nowNs()}.encoded());
  }
}

}  // namespace plim_host
