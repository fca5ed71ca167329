#include "plim-host/Devices/RemoteDoorNews.h"

#include <fmt/format.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Door/RelayDoor.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/RemoteDoorState.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimProtocol::MessageKind;
using PlimProtocol::JSONWire::encode;
using PlimWords::phrase;

PlimProtocol::RemoteDoor state(const Host& host) {
  const PlimCore::RemoteDoorWatch& door = host.remoteDoor.watch;
  const bool isOpen = door.open && !host.closedDoors.contains(host.launch.mcpRemotePort);
  return {isOpen, door.signIns, door.active(Base::monotonicClock().now(), host.policy), door.client};
}

/// Tells every device what is new; false when nothing is.
bool changed(Host& host) {
  const PlimProtocol::RemoteDoor fresh = state(host);
  if (host.remoteDoor.told == fresh) return false;
  host.remoteDoor.told = fresh;
  host.broadcast(MessageKind::remoteDoor, encode(fresh));
  return true;
}

void tellOfLine(Host& host, const std::optional<PlimCore::RelayLineWatch::Tell>& news) {
  if (!news) return;
  const PlimCore::Policy& policy = host.policy;
  if (const auto* out = std::get_if<PlimCore::RelayLineWatch::Out>(&*news)) {
    logLine(fmt::format("mcp relay: out {} s; telling the phones", static_cast<int64_t>(out->seconds)));
    host.notify(host, phrase("원격 문이 %@분째 닫혀 있어요", static_cast<int64_t>(out->seconds / 60)),
                RelayDoor::unreached(policy, out->why));
    return;
  }
  logLine("mcp relay: back in; telling the phones");
  host.notify(host, phrase("원격 문이 다시 열렸어요"),
              phrase("에이전트가 다시 %@로 이 Mac에 올 수 있어요.", policy.serviceDomain));
}

Event relayStillOut() {
  return {"relayLine",
          [](Host& host) { tellOfLine(host, host.remoteDoor.line.look(Base::monotonicClock().now(), host.policy)); }};
}

}  // namespace

Event signInStolen(std::string asker) {
  return {"signInStolen", [asker = std::move(asker)](Host& host) {
            logLine("sign-in from " + asker + ": a replaced key was shown again; it is cut off");
            host.notify(host, phrase("%@ 로그인을 끊었어요", asker),
                        phrase("누군가 이미 바뀐 열쇠로 들어오려고 했어요. 누가 훔쳤을 수 있어 이 로그인을 끊었어요. "
                               "직접 쓰던 에이전트면 다시 연결해 주세요."));
          }};
}

Event relayLine(std::optional<std::string> why) {
  return {"relayLine", [why = std::move(why)](Host& host) {
            const bool begins = why && !host.remoteDoor.line.isOut();
            tellOfLine(host, host.remoteDoor.line.line(!why, why, Base::monotonicClock().now(), host.policy));
            if (!begins) return;
            host.remoteDoor.lineLook =
                host.timer.after(host.policy.mcpRelayTellAfter, [post = host.post] { post(relayStillOut()); });
          }};
}

Event remoteCalled(std::optional<std::string> client) {
  return {"remoteCalled", [client = std::move(client)](Host& host) {
            PlimCore::RemoteDoorWatch& door = host.remoteDoor.watch;
            if (!door.active(Base::monotonicClock().now(), host.policy)) door.signIns = host.remoteDoor.countSignIns();
            door.called(client, Base::monotonicClock().now());
            changed(host);
          }};
}

void sendRemoteDoor(Host& host, const Client& client) {
  if (host.remoteDoor.watch.open) host.remoteDoor.watch.signIns = host.remoteDoor.countSignIns();
  if (!changed(host)) client.send(MessageKind::remoteDoor, encode(state(host)));
}

void lookAtRemoteDoor(Host& host) {
  if (host.remoteDoor.told && changed(host)) host.post(lookAnew());
}

}  // namespace plim_host
