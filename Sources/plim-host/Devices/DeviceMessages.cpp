#include "plim-host/Devices/DeviceMessages.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Remote/Following.h"
#include "PlimHost/Log/Log.h"
#include "PlimLink/HostClock.h"
#include "PlimLink/QUICLink.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Devices/DeviceRequests.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Devices/Pairing.h"
#include "plim-host/Devices/Pushes.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/Options.h"

namespace plim_host {
namespace {

using PlimProtocol::ClientStats;
using PlimProtocol::Goodbye;
using PlimProtocol::Hello;
using PlimProtocol::MessageKind;
using PlimProtocol::JSONWire::decode;

void hello(const DeviceMessage& message) {
  auto& [host, link, client, kind, payload] = message;
  const Hello hello = decode<Hello>(payload).value_or(Hello());
  const bool cardsOnly = hello.cardsOnly.value_or(false);
  client.name = Base::first(hello.device.value_or("unknown"), static_cast<size_t>(host.policy.deviceNameMost));
  client.language = PlimWords::langOfTag(hello.language);
  followOptions(host, client);
  client.wants = cardsOnly ? Client::Wants::cards : Client::Wants::picture;
  if (client.language == PlimWords::Lang::en) sendCards(host, client);
  logLine(fmt::format("client {}: hello, {} {}, protocol {}, language {}, key {}{}", client.name,
                      hello.app.value_or("?"), hello.build.value_or("?"), hello.protocol.value_or(Hello::generation),
                      hello.language.value_or("none"), client.key.value_or("none"), cardsOnly ? ", cards only" : ""));
  if (!hello.spokenHere()) {
    client.send(MessageKind::goodbye,
                PlimProtocol::JSONWire::encode(Goodbye{.reason = Goodbye::unsupported, .reconnect = false}));
  }
  if (client.key) {
    languageTold(host, *client.key, client.language);
    noteSeen(host, *client.key);
    sendMissedNote(host, client);
  }
  watchersChanged(host);
}

void stats(const DeviceMessage& message) {
  Client& client = message.client;
  const std::optional<ClientStats> told = decode<ClientStats>(message.payload);
  if (!told) return;
  const auto ms = [](const std::optional<double>& value) { return value ? fmt::format("{:.1f}", *value) : "?"; };
  logLine(fmt::format("client {}: {} fps, latency {} ms, rtt {} ms, lost {}{}", client.name, told->fps.value_or(-1),
                      ms(told->latencyMs), ms(told->rttMs), told->lost.value_or(0),
                      told->screen ? ", screen " + *told->screen : ""));
  client.stats = told;
}

void goodbye(const DeviceMessage& message) {
  const Goodbye told = decode<Goodbye>(message.payload).value_or(Goodbye{.reason = "?"});
  logLine(fmt::format("client {}: goodbye {}, {}", message.client.name, told.reason, told.message.value_or("")));
  if (message.client.link) message.client.link->close();
}

}  // namespace

void clientSaid(Host& host, uint64_t link, MessageKind kind, const std::string& payload) {
  Client* client = host.client(link);
  if (!client) return;
  if (holdsInput(kind) && host.screen && host.roster.isHeldByOther(link)) host.screen->letGo();
  if (isInput(kind) && !host.roster.input(link, holdsInput(kind))) return;
  const DeviceMessage message{host, link, *client, kind, payload};
  const auto untilTurnedOut = Base::stoppingWith(client->turnedOut.get_token());
  switch (kind) {
    case MessageKind::hello:
      return hello(message);
    case MessageKind::ping:
      if (const std::string answer = pong(payload); !answer.empty()) message.client.send(MessageKind::pong, answer);
      return;
    case MessageKind::keyframeRequest:
      // It asks until it has one.
      return message.client.link && message.client.link->owesKeyframe() ? void() : wantKeyframe(host);
    case MessageKind::clientStats:
      return stats(message);
    case MessageKind::goodbye:
      return goodbye(message);
    case MessageKind::pairRequest:
      return pairRequested(host, message.client.send, message.client.key, payload);
    case MessageKind::action:
    case MessageKind::pointer:
    case MessageKind::scroll:
    case MessageKind::key:
    case MessageKind::selectSource:
    case MessageKind::launchApp:
    case MessageKind::changeSettings:
      return host.screen ? host.screen->take(message) : void();
    default:
      return request(message);
  }
}

std::string pong(const std::string& ping) {
  const auto told = PlimProtocol::Ping::decode(ping);
  return told ? PlimProtocol::Pong{told->clientNs, PlimLink::HostClock::nowNs()}.encoded() : "";
}

}  // namespace plim_host
