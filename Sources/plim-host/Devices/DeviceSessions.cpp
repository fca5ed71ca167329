#include "plim-host/Devices/DeviceSessions.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Person/PromptDesk.h"
#include "PlimCore/Remote/Following.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reach/Reach.h"
#include "PlimProtocol/Messages/AgentNotices.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Devices/BrowserViews.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Devices/ConnectedReads.h"
#include "plim-host/Devices/DeviceMessages.h"
#include "plim-host/Devices/PictureFlow.h"
#include "plim-host/Devices/Pushes.h"
#include "plim-host/Devices/RemoteDoorNews.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostLoop.h"
#include "plim-host/Options/Options.h"

namespace plim_host {

using PlimLink::LinkEvent;
using Link = std::shared_ptr<PlimLink::QUICLink>;
using PlimProtocol::MessageKind;
using PlimProtocol::JSONWire::encode;

namespace {

double now() { return Base::monotonicClock().now(); }

void opened(Host& host, const Link& link, const std::optional<std::string>& key) {
  if (host.roster.isStopped()) {
    logLine("client turned away: stopping");
    return link->sendControl(MessageKind::goodbye, encode(stopGoodbye()));
  }
  if (!key || !host.devices.isPaired(*key)) return link->close();  // forgotten a moment ago
  link->trust();
  accept(host, link->number, link, key);
}

/// The host hears of it before the device asks for a keyframe.
void pictureLost(Host& host, uint64_t link) {
  Client* client = host.client(link);
  if (!client) return;
  client->gate.lost();
  wantKeyframe(host);
}

}  // namespace

void deviceHeard(Host& host, const Link& link, const LinkEvent& event) {
  if (const auto* open = event.get<LinkEvent::Opened>()) return opened(host, link, open->peerKey);
  if (const auto* message = event.get<LinkEvent::Control>()) {
    return clientSaid(host, link->number, message->kind, message->payload);
  }
  if (event.get<LinkEvent::VideoLoss>()) return pictureLost(host, link->number);
  if (const auto* closed = event.get<LinkEvent::Closed>()) leave(host, link->number, closed->reason);
}

void accept(Host& host, uint64_t number, const std::shared_ptr<PlimLink::VideoTransport>& link,
            const std::optional<std::string>& key) {
  if (!host.roster.join(number)) return;
  const auto [at, isNew] = host.clients.emplace(
      number, Client{.name = "unknown",
                     .language = PlimWords::Lang::ko,
                     .send = [link](MessageKind kind, const std::string& payload) { link->sendControl(kind, payload); },
                     .gate = PlimCore::FrameGate(host.policy),
                     .pointer = PlimCore::PointerWatch(host.policy),
                     .link = link,
                     .key = key});
  Client& client = at->second;
  followOptions(host, client);
  noteAudience(host);
  logLine(fmt::format("client connected ({} in all)", host.clients.size()));
  client.send(MessageKind::hostAddresses, encode(PlimProtocol::HostAddresses{host.reach.addresses()}));
  wantKeyframe(host);
  if (host.desktopShown.cursorShape) {
    client.send(MessageKind::cursorShape, host.desktopShown.cursorShape->encoded());
  } else {
    logLine("no cursor image yet");
  }
  if (host.reads) {
    client.send(MessageKind::windowList, encode(host.desktopShown.windowList));
    for (const auto& [window, picture] : host.desktopShown.thumbnails) client.send(MessageKind::thumbnail, picture);
  } else {
    startReads(host);
  }
  sendCards(host, client);
  client.send(MessageKind::agentsStopped, encode(PlimProtocol::AgentsStopped{host.agentsStopped}));
  if (host.screen) host.screen->greet(host, client);
  sendRemoteDoor(host, client);
  if (host.browser.turn.tab) client.send(MessageKind::browserTurn, encode(host.browser.turn));
}

void leave(Host& host, uint64_t link, const std::string& reason) {
  auto client = host.clients.extract(link);
  if (!client) return;
  const auto left = host.roster.leave(link);
  logLine(fmt::format("client {}: {} ({} left)", client.mapped().name, reason, host.clients.size()));
  if (left && left->releaseHeld && host.screen) host.screen->letGo();
  wakeForMissed(host, client.mapped());
  keepMissedNote(host, client.mapped());
  if (host.clients.empty()) {
    endReads(host);
    host.desk.clear();
  }
  noteAudience(host);
  watchersChanged(host);
  browserWatchersChanged(host);
}

void leaveOldLinks(Host& host) {
  const double lost = host.policy.lossAfterSilence, surelyLost = 3 * lost;
  const auto goesOn = [&](uint64_t old, const std::optional<std::string>& key) {
    return std::ranges::any_of(host.clients, [&](const auto& each) {
      return each.first > old && each.second.key == key && each.second.link && each.second.link->silence() < lost;
    });
  };
  std::vector<uint64_t> left;
  for (const auto& [number, client] : host.clients) {
    const bool isSilent = client.key && client.link && client.link->silence() > surelyLost;
    if (isSilent && goesOn(number, client.key)) left.push_back(number);
  }
  for (const uint64_t number : left) {
    const auto link = host.clients.at(number).link;
    leave(host, number, "goes on over a newer link");
    link->close();
  }
}

void turnOut(Host& host, uint64_t link, const PlimProtocol::Goodbye& goodbye, const std::string& reason) {
  const Client* found = host.client(link);
  if (!found) return;
  Client client = *found;
  client.turnedOut.request_stop();
  client.send(MessageKind::goodbye, encode(goodbye));
  leave(host, link, reason);
  if (client.link) client.link->close();
}

void noteAudience(Host& host) {
  if (host.seen) *host.seen = !host.clients.empty() || host.ownScreen || canWakePhones(host);
}

void watchersChanged(Host& host) {
  if (!host.screen) return;
  host.screen->watched(host, std::ranges::any_of(host.clients, [](const auto& each) {
                         return each.second.wants == Client::Wants::picture;
                       }));
}

Event pictured(std::shared_ptr<const PlimProtocol::VideoFrame> frame, std::shared_ptr<PictureFlow> flow) {
  return {"encoded",
          [frame = std::move(frame), flow = std::move(flow)](Host& host) {
            if (frame->isKeyframe) host.keyframes.keyframeSent();
            PictureFlow::Links links;
            bool someFellBehind = false;
            for (auto& [number, client] : host.clients) {
              if (client.wants != Client::Wants::picture || !client.link) continue;
              const auto verdict = client.gate.judge(frame->isKeyframe, client.link->backlogBytes(), now());
              if (verdict.send) {
                client.link->sendVideo(*frame);
                links.push_back(client.link);
              }
              if (verdict.requestKeyframe) wantKeyframe(host);
              someFellBehind |= !verdict.send && client.link->hasShownPicture();
            }
            flow->sent(std::move(links), someFellBehind);
          },
          true};
}

void wantKeyframe(Host& host) {
  if (host.keyframes.want(now()) && host.screen) host.screen->requestKeyframe();
}

}  // namespace plim_host
