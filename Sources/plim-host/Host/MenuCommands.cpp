#include "plim-host/Host/MenuCommands.h"

#include <filesystem>

#include "Desktop/Apps/Apps.h"
#include "Desktop/Session/Session.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimLink/KeyFingerprint.h"
#include "plim-host/Host/AgentDesktop.h"
#include "plim-host/Host/AgentServices.h"
#include "plim-host/Host/HostRecords.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostLoop.h"
#include "plim-host/OwnWindows/HostWindows.h"
#include "plim-host/OwnWindows/MenuWindows.h"
#include "plim-host/Start/CommandLine.h"
#include "plim-host/Start/PairCommand.h"

namespace plim_host {
namespace {

/// By what the rendezvous service knows this machine; missing when nobody outside reaches it.
std::optional<std::string> hostOf(const Launch& launch) {
  using PlimCore::LaunchSwitch;
  if (!launch.on(LaunchSwitch::rendezvous) || !launch.on(LaunchSwitch::pathLayer)) return std::nullopt;
  return PlimLink::KeyFingerprint::ofCertificate(launch.identity.certificates.at(0));
}

void pair(const Launch& launch, uint16_t port) {
  // The first counts, and a host that took any port has another than it was started with.
  Arguments flags = {"--port", std::to_string(port)};
  flags.insert(flags.end(), launch.arguments.begin(), launch.arguments.end());
  try {
    startPairing(flags);
  } catch (const std::exception& error) {
    logLine(std::string("pair window: ") + error.what());
  }
}

void openLog(Host& host) {
  host.work.start([&apps = *host.desktop.apps] {
    if (const auto failure = apps.openAddress("file://" + ServiceCommands::log().string(), std::nullopt)) {
      logLine("log: " + *failure);
    }
  });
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
             .machine = services.host.desktop.session->computerName()}) {
  auto& commands = services.host.ownScreen->commands;
  commands[MenuCommand::pair] = [port = services.port](Host& host) { pair(host.launch, port); };
  commands[MenuCommand::comment] = [this](Host&) { comments_.start(); };
  commands[MenuCommand::pairApp] = [this](Host& host) {
    host.work.start([this, its = hostOf(host.launch)] { apps_.start(its); });
  };
  if (std::filesystem::exists(ServiceCommands::log())) commands[MenuCommand::log] = openLog;
  commands[MenuCommand::quit] = [end = services.end](Host& host) { stop(end).handle(host); };
}

}  // namespace plim_host
