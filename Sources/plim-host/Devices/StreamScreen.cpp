#include "plim-host/Devices/StreamScreen.h"

#include <fmt/format.h>
#include <unistd.h>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Session/Session.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Input/KeyboardOwner.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Windows/HiddenWindows.h"
#include "PlimHost/Windows/KeyboardWatch.h"
#include "PlimHost/Windows/ScreenOwner.h"
#include "PlimLink/QUICLink.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Devices/DeviceNews.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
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
  return encode(HostSettings{host.desktopShown.quality, numbersOf(host.desktopShown.quality, host.policy).kbps,
                             host.policy.hostFPS});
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

bool presses(const PlimProtocol::PointerEvent& event) {
  using Phase = PlimProtocol::PointerEvent::Phase;
  return event.phase == Phase::down || event.phase == Phase::firstDown;
}

/// Another device has chosen another picture, or the window in it has closed: a press or a text for the one before
/// would reach anything.
bool isLate(const DeviceMessage& message) {
  if (!isLate(message.host, message.client.news.picture)) return false;
  logLine("input left out: " + message.client.name + " did not know of the new picture yet");
  return true;
}

}  // namespace

StreamScreen::StreamScreen(const Services& services)
    : desktop_(services.desktop),
      core_(services.core),
      keyboard_(services.keyboard),
      menus_(services.menus),
      hands_(*desktop_.input, services.policy, Base::monotonicClock()),
      picture_({services.policy, desktop_, hands_, services.post,
                [this](PlimCore::Action action, const std::string& device) {
                  carryOut(std::move(action), Actor::human(device));
                },
                [this] { inputs_.put("letting go", [this] { hands_.letGoOfPointer(); }); }}),
      agentScreen_(
          {services.policy, desktop_, services.post,
           [this](uint32_t display, const std::string& device) { picture_.pick({.display = display}, device); }}),
      inputs_({[this](const auto& move) { hands_.pointer(move); },
               [this](const auto& scroll) {
                 if (reaches(hands_.placeOf(scroll.x, scroll.y))) hands_.scroll(scroll);
               }}) {}

StreamScreen::~StreamScreen() {
  inputs_.dropWaiting();
  letGo();
}

void StreamScreen::greet(Host& host, Client& client) {
  client.send(MessageKind::hostSettings, settings(host));
  if (apps_) {
    client.send(MessageKind::appList, encode(*apps_));
  } else {
    readApps(host);
  }
}

/// They take longer than the first picture, so they come after it.
void StreamScreen::sendIcons(Host& host) {
  for (auto& [link, client] : host.clients) {
    const bool isShown = client.wants == Client::Wants::cards || !client.link || client.link->hasShownPicture();
    if (!client.wants || !isShown || std::exchange(client.hasIcons, true)) continue;
    for (const auto& [application, icon] : icons_) client.send(MessageKind::appIcon, icon);
  }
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
        picture_.pick(*source, client.name, client.key);
      }
      return;
    case MessageKind::launchApp:
      if (const auto launch = decode<PlimProtocol::LaunchApp>(payload); launch && launch->bundleID) {
        host.core.noteHumanInput();
        picture_.launch(*launch->bundleID, client.name, client.key);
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
  if (action && action->goesToFrontmost() && isLate(message)) return;
  if (action) return carryOut(std::move(*action), Actor::human(message.client.name));
  logLine(fmt::format("action skipped, not one this host knows: {}, {} bytes", nameOf(message.payload),
                      message.payload.size()));
}

void StreamScreen::carryOut(PlimCore::Action action, const Actor& by) {
  using PlimCore::Action;
  const bool opens = action.as<Action::OpenApp>() || action.as<Action::OpenURL>();
  const bool types = action.as<Action::Type>() || action.as<Action::Key>(), chooses = action.as<Action::Menu>();
  const Action::Key* key = action.as<Action::Key>();
  const bool pastes = key && key->combo.usual() == PlimCore::KeyCombo{"v", {"cmd"}};
  const auto work = [this, types, chooses, pastes, action = std::move(action), by, stop = Base::currentStop()] {
    const bool isForFront = types || (chooses && shown());
    if (stop.stop_requested() || (isForFront && !reaches(std::nullopt))) return;
    const std::function<void()> wait = pastes ? awaitingPaste() : [] {};
    core_.submit({.action = action, .by = by});
    wait();
  };
  opens ? void(opens_.post(work)) : inputs_.put("action", work);
}

std::function<void()> StreamScreen::awaitingPaste() const {
  constexpr double longest = 1, unknown = 0.3, step = 0.01;  // seconds
  const int32_t pid = desktop_.windows->active().value_or(Desktop::Window()).pid;
  const std::optional<int64_t> before = desktop_.clipboard->takes(pid);
  return [=, this] {
    if (!before) return void(Base::pause(Base::monotonicClock(), unknown));
    Base::within(longest, step, [&] { return desktop_.clipboard->takes(pid) != before; });
  };
}

void StreamScreen::point(const DeviceMessage& message) {
  auto& [host, link, client, kind, payload] = message;
  client.inputs++;
  host.core.noteHumanInput(PlimCore::HandUse::moves);  // agents wait from now on; more is told once it is done
  if (kind == MessageKind::pointer) {
    const auto event = PlimProtocol::PointerEvent::decode(payload);
    if (!event || (presses(*event) && isLate(message))) return;
    client.pointer.clientMoved(event->x, event->y, Base::monotonicClock().now());
    if (event->phase == PlimProtocol::PointerEvent::Phase::move) return inputs_.put(*event);
    inputs_.put("pointer", [this, event] {
      if (!reaches(*event)) return;
      hands_.pointer(*event);
      if (event->phase == PlimProtocol::PointerEvent::Phase::up) return;
      keyboard_.presses({.kind = Desktop::PersonInput::Kind::button});
      core_.noteHumanInput(PlimCore::HandUse::picks);
    });
  } else if (kind == MessageKind::scroll) {
    const auto event = PlimProtocol::ScrollEvent::decode(payload);
    if (event && !isLate(message)) inputs_.put(*event);
  } else if (const auto key = PlimProtocol::KeyEvent::decode(payload); key && !(key->down && isLate(message))) {
    inputs_.put("key", [this, key] {
      if (key->down && !reaches(std::nullopt)) return;
      if (key->down) core_.noteHumanInput(hands_.useOf(*key));
      hands_.key(*key);
    });
  }
}

/// The end of a press always counts.
bool StreamScreen::reaches(const PlimProtocol::PointerEvent& event) {
  return event.phase == PlimProtocol::PointerEvent::Phase::up || reaches(hands_.placeOf(event.x, event.y));
}

bool StreamScreen::reaches(const std::optional<Desktop::Point>& at) {
  const uint32_t shown = picture_.window();
  // Whatever window is active, a lock would take it for a password.
  if (shown && isLocked()) {
    logLine("input left out: a window is shown, and the screen is locked");
    return false;
  }
  if (const auto there = at ? target(at) : std::nullopt; !there || !there->menu) menus_.makeWay();
  // What an agent opened gives the keyboard back first: it may be a dialog of the shown window.
  if (!at && (!shown || !isActive(shown))) keyboard_.comeHome();
  // Managers tell of the new order a moment after the window has the keyboard.
  constexpr double order = 0.2;
  const auto isThere = [&] { return isInFront(shown, at); };
  if (!shown || isThere() || (keyboard_.goTo(shown) && Base::within(order, 0.005, isThere))) return !meetsHidden(at);
  logLine(fmt::format("input left out: window {} is shown, and does not come to the front", shown));
  return false;
}

bool StreamScreen::isLocked() {
  constexpr uint16_t shift = 56;
  constexpr double opening = 0.5, pause = 10;
  const auto isOpen = [&] { return !desktop_.session->locked(); };
  const double now = Base::monotonicClock().now();
  if (isOpen()) {
    woken_ = 0;
    return false;
  }
  if (now < woken_ + pause) return true;
  woken_ = now;
  for (const bool down : {true, false}) desktop_.input->key(shift, down, 0);
  return !Base::within(opening, 0.02, isOpen);
}

bool StreamScreen::isActive(uint32_t window) const {
  const std::optional<Desktop::Window> active = desktop_.windows->active();
  return active && active->number == window;
}

/// The picture shows the window alone. What it opens for a press there, as a menu, still belongs to that press.
bool StreamScreen::isInFront(uint32_t shown, const std::optional<Desktop::Point>& at) const {
  Desktop::Windows& windows = *desktop_.windows;
  const std::optional<Desktop::Window> front = target(at), its = windows.window(shown);
  if (!front || !its) return false;
  // One that was just minimised may still count as active.
  if (front->number == shown) return !front->minimised && (at || keyboard_.isPersons(shown));
  if (front->pid == its->pid && (front->menu || front->layer > 0)) return true;
  if (at) return false;
  if (front->blocks(*its)) return true;
  std::optional<Desktop::Window> above = front;
  while (above && above->belongsTo && above->belongsTo != shown) above = windows.window(above->belongsTo);
  return above && above->belongsTo == shown;
}

std::optional<Desktop::Window> StreamScreen::target(const std::optional<Desktop::Point>& at) const {
  return at ? ScreenOwner(*desktop_.windows, *desktop_.apps).window(*at) : desktop_.windows->active();
}

bool StreamScreen::meetsHidden(const std::optional<Desktop::Point>& at) {
  const std::optional<Desktop::Window> window = target(at);
  const bool isHidden = window && HiddenWindows::holds(*window);
  if (isHidden && window->title != HiddenWindows::pillTitle) inTheWay_ = window->number;
  return isHidden;
}

void StreamScreen::letGo() {
  const auto always = Base::stoppingWith({});  // what turns a device out may be a message of its own
  inputs_.put("letting go", [this] { hands_.clientLeft(); });
}

void StreamScreen::fellSilent() {
  if (hands_.holdsKeys()) inputs_.put("letting go of keys", [this] { hands_.letGoOfKeys(); });
}

void StreamScreen::watched(Host& host, bool anybody) {
  picture_.watch(anybody, std::ranges::any_of(host.clients, [](const auto& each) {
                   return each.second.link && each.second.link->isFar();
                 }));
}

void StreamScreen::listed(Host& host) {
  picture_.listed(host);
  agentScreen_.listed(host);
  std::vector<std::string> applications;
  for (const CatalogWindow& each : host.desktopShown.windows) {
    if (each.bundleID) applications.push_back(*each.bundleID);
  }
  readIcons(host, applications);
  sendIcons(host);
}

void StreamScreen::changeQuality(Host& host, StreamQuality quality, const std::string& who) {
  if (quality == host.desktopShown.quality) return;
  host.desktopShown.quality = quality;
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
              for (const auto& [link, client] : host.clients) {
                if (client.hasIcons) client.send(MessageKind::appIcon, bytes);
              }
            },
            true});
    }
  });
}

}  // namespace plim_host
