#include "plim-host/Host/MenuCommands.h"

#include <filesystem>

#include "Desktop/Apps/Apps.h"
#include "Desktop/Session/Session.h"
#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reach/Reach.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimLink/KeyFingerprint.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Host/AgentDesktop.h"
#include "plim-host/Host/AgentServices.h"
#include "plim-host/Host/HostRecords.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostLoop.h"
#include "plim-host/MenuBar/MenuPages.h"
#include "plim-host/OwnWindows/GuideWindows.h"
#include "plim-host/OwnWindows/HostWindows.h"
#include "plim-host/OwnWindows/MenuWindows.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimWords::phrase;

/// By what the rendezvous service knows this machine; missing when nobody outside reaches it.
std::optional<std::string> hostOf(const Launch& launch) {
  using PlimCore::LaunchSwitch;
  if (!launch.on(LaunchSwitch::rendezvous) || !launch.on(LaunchSwitch::pathLayer)) return std::nullopt;
  return PlimLink::KeyFingerprint::ofCertificate(launch.identity.certificates.at(0));
}

void pair(PairingWindow& window, const Launch& launch, uint16_t port) {
  // The first counts, and a host that took any port has another than it was started with.
  Arguments flags = {"--port", std::to_string(port)};
  flags.insert(flags.end(), launch.arguments.begin(), launch.arguments.end());
  try {
    window.open(flags);
  } catch (const std::exception& error) {
    logLine(std::string("pair window: ") + error.what());
  }
}

void browse(Desktop::Apps& apps, const std::string& address) {
  if (const auto failure = apps.openAddress(address, std::nullopt)) logLine(address + " not opened: " + *failure);
}

void openLog(Host& host) {
  host.work.start([&apps = *host.desktop.apps] {
    browse(apps, "file://" + Base::percentEncoded(ServiceCommands::log().string(), "/"));
  });
}

/// A host that starts at login would be back at once, so its keeper ends it.
void quit(Host& host, const std::function<void()>& end) {
  try {
    if (ServiceCommands::isThisProcess()) return ServiceCommands::quit();
  } catch (const std::exception& error) {
    logLine(std::string("quit: ") + error.what());
  }
  stop(end).handle(host);
}

TrialPage trialPage(PlimWords::Lang lang) {
  return {.title = say(phrase("폰으로\n여기를 눌러 보세요"), lang),
          .said = say(phrase("폰 화면을 한 손가락으로 쓸면 커서가 움직이고, 톡 누르면 클릭돼요."), lang) + "\n" +
                  say(phrase("Esc를 누르면 닫혀요."), lang),
          .target = say(phrase("여기"), lang)};
}

}  // namespace

MenuCommands::MenuCommands(const Services& services)
    : comments_({.policy = services.host.policy,
                 .reader = services.host.reader,
                 .capture = services.agents.desktop().shots,
                 .comments = services.agents.records().comments,
                 .windows = services.windows.commentWindows(),
                 .alerts = services.windows.reviewAlerts(),
                 .log = logLine,
                 .lang = services.host.language}),
      apps_({.policy = services.host.policy,
             .devices = services.agents.records().reviewDevices,
             .web = services.agents.ground().web,
             .alerts = services.windows.reviewAlerts(),
             .clock = services.agents.ground().clock,
             .wall = services.agents.ground().wall,
             .log = logLine,
             .lang = services.host.language,
             .machine = Desktop::computerName()}),
      welcome_({.policy = services.host.policy,
                .core = services.host.core,
                .clock = services.agents.ground().clock,
                .editor = [&apps = *services.host.desktop.apps] { return apps.editor(); },
                .browse = [&apps = *services.host.desktop.apps](const std::string& address) { browse(apps, address); },
                .door =
                    [] {
                      const std::optional<RemoteDoorFile::State> door = RemoteDoorFile::load();
                      return door ? door->url : std::nullopt;
                    },
                .log = logLine,
                .lang = services.host.language}) {
  auto& commands = services.host.ownScreen->commands;
  commands[MenuCommand::pair] = [this, port = services.port, &alerts = services.windows.ownerWindows()](Host& host) {
    if (host.reach.closedPort == 0) return pair(pairing_, host.launch, port);
    alerts.alert(say(phrase("지금은 폰을 연결할 수 없어요"), host.language),
                 say(portTaken(host.reach.closedPort), host.language));
  };
  commands[MenuCommand::comment] = [this](Host&) { comments_.start(); };
  commands[MenuCommand::pairApp] = [this](Host& host) {
    host.work.start([this, its = hostOf(host.launch)] { apps_.start(its); });
  };
  if (std::filesystem::exists(ServiceCommands::log())) commands[MenuCommand::log] = openLog;
  services.host.ownScreen->welcome = [this, &windows = services.windows.guideWindows(),
                                      page = trialPage(services.host.language)] {
    windows.trial(page, [this] { welcome_.begin(); });
  };
  commands[MenuCommand::quit] = [end = services.end](Host& host) { quit(host, end); };
}

}  // namespace plim_host
