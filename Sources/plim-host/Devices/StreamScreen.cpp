#include "plim-host/Devices/StreamScreen.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Options/Options.h"

namespace plim_host {

using PlimCore::Actor;
using PlimProtocol::HostSettings;
using PlimProtocol::MessageKind;
using PlimProtocol::StreamQuality;
using PlimProtocol::JSONWire::decode;
using PlimProtocol::JSONWire::encode;

PlimCore::Policy::Quality numbersOf(StreamQuality quality, const PlimCore::Policy& policy) {
  const auto place = static_cast<size_t>(quality);
  if (place < policy.qualities.size()) return policy.qualities[place];
  return {policy.hostCaptureScale, policy.hostBitrateKbps};
}

namespace {

std::string settings(const Host& host) {
  return encode(HostSettings{host.quality, numbersOf(host.quality, host.policy).kbps, host.policy.hostFPS});
}

/// What an action that nobody knows is called. Its content can be what the person typed.
std::string nameOf(const std::string& action) {
  try {
    const Base::JSON json = Base::JSON::parse(action);
    constexpr size_t longest = 40;
    if (const auto* members = json.object(); members && !members->empty()) {
      return std::string(Base::first(members->begin()->first, longest));
    }
  } catch (const Base::JSONError&) {
  }
  return "?";
}

}  // namespace

StreamScreen::StreamScreen(const PlimCore::Policy& policy, HostDesktop& desktop, const Post& post, const Act& act)
    : desktop_(desktop),
      act_(act),
      hands_(*desktop.input, policy, Base::monotonicClock()),
      picture_({policy, desktop, hands_, post,
                [act](PlimCore::Action action, const std::string& device) {
                  act(std::move(action), Actor::human(device));
                }}),
      agentScreen_({policy, desktop, post, [this](uint32_t display, const std::string& device) {
                      picture_.pick({.display = display}, device);
                    }}) {}

StreamScreen::~StreamScreen() {
  ends_ = true;
  letGo();
}

void StreamScreen::greet(Host& host, Client& client) {
  client.send(MessageKind::hostSettings, settings(host));
  if (apps_) {
    client.send(MessageKind::appList, encode(*apps_));
  } else {
    readApps(host);
  }
  for (const auto& [application, icon] : icons_) client.send(MessageKind::appIcon, icon);
}

void StreamScreen::take(const DeviceMessage& message) {
  auto& [host, link, client, kind, payload] = message;
  switch (kind) {
    case MessageKind::action:
      return act(message);
    case MessageKind::pointer:
    case MessageKind::scroll:
    case MessageKind::key:
      return point(message);
    case MessageKind::selectSource:
      if (const auto source = decode<PlimProtocol::StreamSource>(payload)) {
        host.core.noteHumanInput();
        picture_.pick(*source, client.name);
      }
      return;
    case MessageKind::launchApp:
      if (const auto launch = decode<PlimProtocol::LaunchApp>(payload); launch && launch->bundleID) {
        host.core.noteHumanInput();
        picture_.launch(*launch->bundleID, client.name);
      }
      return;
    case MessageKind::changeSettings:
      if (const auto wanted = decode<HostSettings>(payload)) changeQuality(host, wanted->quality, client.name);
      return;
    default:
      return;
  }
}

void StreamScreen::act(const DeviceMessage& message) {
  message.client.inputs++;
  std::optional<PlimCore::Action> action = decode<PlimCore::Action>(message.payload);
  if (action) return act_(std::move(*action), Actor::human(message.client.name));
  logLine(fmt::format("action skipped, not one this host knows: {}, {} bytes", nameOf(message.payload),
                      message.payload.size()));
}

void StreamScreen::point(const DeviceMessage& message) {
  auto& [host, link, client, kind, payload] = message;
  client.inputs++;
  if (kind == MessageKind::pointer) {
    const auto event = PlimProtocol::PointerEvent::decode(payload);
    if (!event) return;
    client.pointer.clientMoved(event->x, event->y, Base::monotonicClock().now());
    post(host, "pointer", event->phase == PlimProtocol::PointerEvent::Phase::up,
         [this, event] { hands_.pointer(*event); });
  } else if (kind == MessageKind::scroll) {
    if (const auto event = PlimProtocol::ScrollEvent::decode(payload)) {
      post(host, "scroll", false, [this, event] { hands_.scroll(*event); });
    }
  } else if (const auto event = PlimProtocol::KeyEvent::decode(payload)) {
    post(host, "key", !event->down, [this, event] { hands_.key(*event); });
  }
}

void StreamScreen::post(Host& host, std::string_view kind, bool letsGo, std::function<void()> work) {
  host.core.noteHumanInput();
  // Whoever sends faster than the desktop takes it loses what is too much, but never the end of a press.
  constexpr int most = 30;
  if (!letsGo && waiting_ > most) return;
  waiting_++;
  input_.post([this, kind, work = std::move(work)] {
    try {
      if (!ends_) work();
    } catch (const std::exception& error) {
      logLine(std::string(kind) + ": " + error.what());
    }
    waiting_--;
  });
}

void StreamScreen::letGo() {
  input_.post([this] { hands_.clientLeft(); });
}

void StreamScreen::watched(Host&, bool anybody) { picture_.watch(anybody); }

void StreamScreen::listed(Host& host) {
  picture_.listed(host);
  agentScreen_.listed(host);
  std::vector<std::string> applications;
  for (const CatalogWindow& each : host.windows) {
    if (each.bundleID) applications.push_back(*each.bundleID);
  }
  readIcons(host, applications);
}

void StreamScreen::changeQuality(Host& host, StreamQuality quality, const std::string& who) {
  if (quality == host.quality) return;
  host.quality = quality;
  const PlimCore::Policy::Quality numbers = numbersOf(quality, host.policy);
  logLine(fmt::format("quality {} by {}: scale {}, {} kbps", Base::textOf(quality), who, numbers.scale, numbers.kbps));
  picture_.setQuality(numbers);
  host.broadcast(MessageKind::hostSettings, settings(host));
}

void StreamScreen::readApps(Host& host) {
  if (std::exchange(readsApps_, true)) return;
  host.work.start([this, post = host.post] {
    PlimProtocol::AppList list{.apps = std::vector<PlimProtocol::AppInfo>()};
    for (const Desktop::App& each : desktop_.apps->installed()) list.apps->push_back({each.id, each.name});
    post({"apps", [this, list = std::move(list)](Host& host) {
            apps_ = list;
            host.broadcast(MessageKind::appList, encode(list));
            std::vector<std::string> applications;
            for (const PlimProtocol::AppInfo& each : *list.apps) applications.push_back(each.bundleID);
            readIcons(host, applications);
          }});
  });
}

void StreamScreen::readIcons(Host& host, const std::vector<std::string>& applications) {
  std::vector<std::string> fresh;
  for (const std::string& each : applications) {
    if (iconsAsked_.insert(each).second) fresh.push_back(each);
  }
  if (fresh.empty()) return;
  host.work.start([this, fresh = std::move(fresh), post = host.post, side = host.policy.appIconSide] {
    for (const std::string& each : fresh) {
      if (Base::currentStop().stop_requested()) return;
      std::optional<std::string> png = WindowPictures::icon(*desktop_.apps, each, static_cast<int>(side));
      if (!png) continue;
      post({"appIcon",
            [this, icon = PlimProtocol::AppIcon{each, std::move(*png)}](Host& host) {
              const std::string& bytes = icons_[icon.bundleID] = icon.encoded();
              host.broadcast(MessageKind::appIcon, bytes);
            },
            true});
    }
  });
}

}  // namespace plim_host
