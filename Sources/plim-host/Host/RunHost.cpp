#include "plim-host/Host/RunHost.h"

#include <filesystem>

#include "Desktop/Picture.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Owner/MacOwner.h"
#include "PlimHost/Service/Launcher.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "System/Processes/EndSignals.h"
#include "plim-host/Devices/BrowserViews.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Devices/StreamScreen.h"
#include "plim-host/Host/AgentDesktop.h"
#include "plim-host/Host/AgentDoors.h"
#include "plim-host/Host/AgentServices.h"
#include "plim-host/Host/DeviceLine.h"
#include "plim-host/Host/EndWatch.h"
#include "plim-host/Host/HostRecords.h"
#include "plim-host/Host/MenuCommands.h"
#include "plim-host/Host/OutsideDoor.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/HostLoop.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/MenuBar/MenuBar.h"
#include "plim-host/MenuBar/SettingsFace.h"
#include "plim-host/MenuBar/VaultFace.h"
#include "plim-host/Options/Options.h"
#include "plim-host/Options/VaultReads.h"
#include "plim-host/OwnWindows/ExitWatch.h"
#include "plim-host/OwnWindows/HostWindows.h"
#include "plim-host/Start/CommandLine.h"
#include "plim-host/Start/Doorbell.h"
#include "plim-host/Start/IDFile.h"
#include "plim-host/Start/Setup.h"
#include "plim-host/Start/StartWatch.h"
#include "plim-host/Updates/Updates.h"

namespace plim_host {
namespace {

/// Missing where there can be none. Without a display their library would end the program.
std::unique_ptr<HostWindows> windowsOf(const Host& host) {
  if (!host.launch.on(PlimCore::LaunchSwitch::menuBar) || host.desktop.windows->displays().empty()) return nullptr;
  try {
    return HostWindows::open();
  } catch (const std::exception& error) {
    logLine(std::string("no windows: ") + error.what());
    return nullptr;
  }
}

/// The log tells where the keyboard goes.
void traceFocus(HostWindows& windows, const Host& host, const StreamScreen& screen) {
  auto lastPress = [&screen]() -> std::optional<FocusServices::Press> {
    const std::optional<DeviceHands::LastPress> last = screen.lastPress();
    return last ? std::optional(FocusServices::Press{last->at.x, last->at.y, last->ago}) : std::nullopt;
  };
  windows.traceFocus({*host.desktop.apps, lastPress, logLine});
}

/// The vault's server may keep one of them waiting, and that one the others.
void endWork(Host& host) {
  host.vault.reading.stop();
  host.work.end();
}

/// For when nothing else of the host ends by itself any more.
void keepLists(AgentServices& agents, const Host& host) {
  agents.records().deedsWriter.keep();
  agents.records().cardsWriter.keep();
  host.vault.usesWriter.keep();
}

/// How the host ends from outside of its loop.
struct Ends {
  std::function<void()> ask;    ///< the loop; returns at once
  std::function<void()> leave;  ///< once the loop has ended
};

/// Windows belong on the main thread, so the loop has one of its own.
void runWithWindows(HostLoop& loop, const MenuCommands::Services& services, const Ends& ends) {
  auto& [host, agents, windows, port, end] = services;
  const System::OwnerCheck check;
  MacOwner owner(check, windows.ownerWindows(), *agents.ground().ownerTurns);
  host.ownScreen = OwnScreen{.words = [&]() -> VaultWindows& { return windows.vaultWindows(); },
                             .confirm = [&](const std::string& reason) { return owner.confirm(reason); }};
  MenuBar menuBar(host, windows.menuWindows(), owner);
  MenuCommands commands(services);
  SettingsFace settings(host, windows.settingsWindow(), owner);
  offerBrowserWindows(host, windows.browserWindows(host.language));
  VaultFace vault(host);
  Setup setup({host.policy, host.desktop, windows.guideWindows(), host.language});
  const Doorbell doorbell(host.launch.arguments,
                          {.again = [&] { windows.menuWindows().open(); },
                           .opened =
                               [&] {
                                 windows.menuWindows().open();
                                 setup.open();
                               },
                           .address = [&](const std::string& address) { commands.open(address); }});
  std::error_code ignored;
  if (std::filesystem::remove(ServiceCommands::reopenMark(), ignored)) setup.open();
  host.work.start(Launcher::install);
  Base::Task running("plim.loop", [&] {
    loop.run(host);
    endWork(host);
    windows.end();
  });
  const ExitWatch displayGone([&] {
    logLine("the display is gone");
    ends.ask();
    running.join();
    ends.leave();
    keepLists(agents, host);
  });
  windows.run();
  running.join();
}

}  // namespace

void runHost(const Launch& launch) {
  // What draws pictures and windows takes the first thread that uses it for the one of the windows.
  if (launch.on(PlimCore::LaunchSwitch::menuBar)) Desktop::Picture(1, 1).png();
  HostLoop loop;
  Post post = loop.post();
  EndWatch endWatch;
  const auto askToEnd = [&] {
    endWatch.begin();
    post(stop([&] { loop.end(); }));
  };
  System::EndSignals signals(askToEnd);  // before other threads, which would get the signals
  logApart();
  StartWatch watch(PlimCore::Policy::standard());
  Base::Task ids("ids", [] { IDFile::startRun(PlimCore::Policy::standard()); });  // the disk takes its time
  AgentServices agents(launch, post);
  ids.join();
  AgentDoors doors(agents);
  const OutsideDoor outside(agents.ground(), doors.remote());
  std::optional<DeviceLine> devices;  // ends after the host's state, which holds its links
  Host host = agents.host();
  StreamScreen screen({host.policy, host.desktop, host.core, agents.desktop().keyboard, agents.desktop().owner, post});
  host.screen = &screen;
  host.look = showOptions;
  showOptions(host);
  // What it loads holds up every thread, so the first calls of agents get a moment before it.
  devices.emplace(DeviceLine::Services{agents.ground(), deviceHeard, agents.records().reviewComments,
                                       agents.records().reviewDevices, host.stops, doors.anyOpen()});
  doors.joins(host);
  watch.ready();
  devices->joins(host);
  beginUpdates(host);
  if (launch.on(PlimCore::LaunchSwitch::menuBar)) screen.offerAgentScreen();
  post(vaultChanged());
  const auto leave = [&] {
    endWatch.begin();
    devices->leaves(host);
    // They work with the screen.
    host.reads.reset();
    endWork(host);
    ShellRun::endAll();  // while the doors are open, so that agents read what became of their commands
  };
  if (const std::unique_ptr<HostWindows> windows = windowsOf(host)) {
    traceFocus(*windows, host, screen);
    runWithWindows(loop, {host, agents, *windows, devices->port(), [&] { loop.end(); }}, {askToEnd, leave});
  } else {
    loop.run(host);
  }
  leave();
}

}  // namespace plim_host
