#include "plim-host/Devices/AgentScreen.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Stream/ScreenFile.h"
#include "PlimHost/Stream/VirtualDisplay.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Options/Options.h"

namespace plim_host {

using PlimCore::PlimScreenRule;
using PlimProtocol::MessageKind;

namespace {

/// As the person reads what a desktop lacks.
PlimWords::Phrase whyNone(const std::string& missing) {
  using PlimWords::phrase;
  if (missing == "RandR 1.5") return phrase("화면 서버에 RandR 1.5가 없어요");
  if (missing == "room for a second monitor") return phrase("두 번째 모니터를 둘 자리가 없어요");
  return screenAdvice();
}

}  // namespace

AgentScreen::AgentScreen(Services services) : services_(std::move(services)) {}

AgentScreen::~AgentScreen() {
  monitors_ = {};
  worker_.post([this] { held_.reset(); });
}

void AgentScreen::begin() {
  monitors_ = Base::Task("plim.monitors", [this] { watch(); });
}

void AgentScreen::watch() {
  Desktop::Windows& windows = *services_.desktop.windows;
  const PlimCore::Policy& policy = services_.policy;
  const std::vector<std::string> missing = VirtualDisplay::missing(windows, static_cast<int>(policy.plimScreenWidth),
                                                                   static_cast<int>(policy.plimScreenHeight));
  if (!missing.empty()) {
    logLine("plim screen: not offered, this desktop lacks " + Base::joined(missing, ", "));
    return services_.post(
        {"plimScreen", [why = whyNone(missing.front())](Host& host) { host.desktopShown.noAgentScreen = why; }});
  }
  services_.post({"plimScreen", [](Host& host) {
                    const ScreenFile::Settings saved = ScreenFile::load();
                    host.desktopShown.agentScreen.emplace(saved.asked, saved.automatic);
                  }});
  do {
    int64_t monitors = 0;
    std::vector<uint32_t> own;
    for (const Desktop::Display& each : windows.displays()) {
      each.own ? own.push_back(each.id) : void(monitors++);
    }
    services_.post({"plimScreen",
                    [this, monitors, own](Host& host) {
                      counted(host, monitors, display_ && std::ranges::find(own, *display_) != own.end());
                    },
                    true});
  } while (Base::pause(Base::monotonicClock(), policy.monitorWatchInterval));
}

void AgentScreen::counted(Host& host, int64_t monitors, bool isThere) {
  // One reading can be from before it was there.
  missed_ = !display_ || isThere ? 0 : missed_ + 1;
  if (missed_ > 1) ended(host);
  carryOut(host.desktopShown.agentScreen->counted(monitors));
}

void AgentScreen::ask(Host& host, bool on, const std::string& who) {
  if (!host.desktopShown.agentScreen) return;
  const auto device = std::ranges::find(host.clients, who, [](const auto& each) { return each.second.name; });
  const bool isDevice = device != host.clients.end();
  asker_ = on ? std::optional(Asker{who, isDevice ? std::optional(device->first) : std::nullopt}) : std::nullopt;
  showIt_ = on && isDevice;
  ScreenFile::change([&](ScreenFile::Settings& settings) { settings.asked = on; });
  carryOut(host.desktopShown.agentScreen->ask(on));
  listed(host);
}

void AgentScreen::setAutomatic(Host& host, bool on) {
  if (!host.desktopShown.agentScreen) return;
  ScreenFile::change([&](ScreenFile::Settings& settings) { settings.automatic = on; });
  carryOut(host.desktopShown.agentScreen->setAutomatic(on));
}

void AgentScreen::listed(const Host& host) {
  const bool isListed = display_ && std::ranges::find(host.desktopShown.displays, *display_, &Desktop::Display::id) !=
                                        host.desktopShown.displays.end();
  if (isListed && std::exchange(showIt_, false)) services_.show(*display_, asker_->name);
}

void AgentScreen::carryOut(PlimScreenRule::Effect effect) {
  if (effect == PlimScreenRule::Effect::make) return make();
  if (effect != PlimScreenRule::Effect::remove) return;
  services_.post(lookAnew());
  turn_++;
  showIt_ = false;
  if (display_) logLine(fmt::format("plim screen: removing display {}", *display_));
  display_.reset();
  worker_.post([this] { held_.reset(); });
}

void AgentScreen::make() {
  worker_.post([this, turn = ++turn_] {
    const auto tell = [&](auto what) {
      services_.post({"plimScreen", [this, turn, what](Host& host) {
                        if (turn == turn_) what(host);
                      }});
    };
    const PlimCore::Policy& policy = services_.policy;
    const int width = static_cast<int>(policy.plimScreenWidth), height = static_cast<int>(policy.plimScreenHeight);
    held_.reset();
    try {
      held_ = std::make_unique<VirtualDisplay>(*services_.desktop.windows, "plim", width, height);
    } catch (const VirtualDisplay::Failure& failure) {
      return tell([this, why = std::string(failure.what())](Host& host) { failed(host, why); });
    }
    const uint32_t display = held_->id();
    if (!held_->online(policy.plimScreenOnlineWait)) {
      logLine(fmt::format("plim screen: display {} is up, not yet at {}x{}", display, width, height));
    }
    tell([this, display](Host& host) { made(host, display); });
  });
}

void AgentScreen::made(Host& host, uint32_t display) {
  logLine(fmt::format("plim screen: display {}, {}x{} points", display, host.policy.plimScreenWidth,
                      host.policy.plimScreenHeight));
  display_ = display;
  missed_ = 0;
}

void AgentScreen::failed(Host& host, const std::string& why) {
  logLine("plim screen: not made, " + why);
  host.desktopShown.agentScreen->makeFailed(why);
  showIt_ = false;
  const std::optional<Asker> asker = std::exchange(asker_, std::nullopt);
  Client* device = asker ? host.client(asker->link.value_or(0)) : nullptr;
  if (!device) return;
  sendOptions(host, *device, say(PlimWords::phrase("plim 화면을 만들지 못했어요: %@", why), device->language));
}

void AgentScreen::ended(Host& host) {
  logLine(fmt::format("plim screen: display {} ended", *display_));
  display_.reset();
  missed_ = 0;
  carryOut(host.desktopShown.agentScreen->ended());
}

}  // namespace plim_host
