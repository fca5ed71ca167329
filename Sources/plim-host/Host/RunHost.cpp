#include "plim-host/Host/RunHost.h"

#include <filesystem>

#include "Desktop/Picture.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Door/MCPListener.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Owner/MacOwner.h"
#include "PlimHost/Service/Launcher.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "System/Net/Stream.h"
#include "System/Processes/EndSignals.h"
#include "plim-host/Devices/BrowserViews.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Devices/StreamScreen.h"
#include "plim-host/Host/AgentServices.h"
#include "plim-host/Host/DeviceLine.h"
#include "plim-host/Host/EndWatch.h"
#include "plim-host/Host/ExitWatch.h"
#include "plim-host/Host/FolderLook.h"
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
#include "plim-host/OwnWindows/HostWindows.h"
#include "plim-host/Start/CommandLine.h"
#include "plim-host/Start/Doorbell.h"
#include "plim-host/Start/IDFile.h"
#include "plim-host/Start/Setup.h"
#include "plim-host/Start/StartWatch.h"
#include "plim-host/Updates/Updates.h"

namespace plim_host {
namespace {

std::string addressOf(uint16_t port) { return "http://127.0.0.1:" + std::to_string(port) + "/mcp"; }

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
  MacOwner owner(check, windows.ownerWindows());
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
                                 windows.menuWindows().openWithoutTray();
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
  System::EndSignals signals(askToEnd);
  StartWatch watch(PlimCore::Policy::standard());
  Base::Task ids("ids", [] { IDFile::startRun(PlimCore::Policy::standard()); });  // the disk takes its time
  AgentServices agents(launch, post);
  ids.join();
  std::unique_ptr<System::Server> local, remote;
  std::shared_ptr<PlimMCP::ToolDoor> remoteDoor;
  try {
    if (launch.mcpPort != 0) {
      std::string address = addressOf(launch.mcpPort);
      MCPListener::Token token = MCPListener::token("mcp-token");
      try {
        local = MCPListener::serve(launch.mcpPort, agents.localDoor(token.token, address), logLine);
      } catch (const System::NetError&) {
        if (auto why = MCPListener::renewIfOthersListen(launch.mcpPort, token)) throw std::runtime_error(*why);
        throw;
      }
      logLine("mcp on " + address + ", bearer token in " + token.file.string());
    }
    if (launch.mcpRemotePort != 0) {
      std::string address = addressOf(launch.mcpRemotePort);
      remoteDoor = agents.remoteDoor(address);
      remote = MCPListener::serve(launch.mcpRemotePort, remoteDoor, logLine, MCPListener::Callers::any);
      logLine(
          "mcp on " + address +
          ", REMOTE door: sign in from a connector (Claude, ChatGPT) and approve on a device; reachable from outside "
          "only through a tunnel you open (docs/mcp.md, Remote); plim-host tokens lists sign-ins");
    }
  } catch (const std::exception& error) {
    fail(std::string("mcp: ") + error.what());
  }
  const OutsideDoor outside(agents.ground(), remoteDoor);
  std::optional<DeviceLine> devices;  // ends after the host's state, which holds its links
  Host host = agents.host();
  StreamScreen screen(host.policy, host.desktop, post, [&core = host.core](const auto& action, const auto& by) {
    core.submit({.action = action, .by = by});
  });
  host.screen = &screen;
  host.look = showOptions;
  showOptions(host);
  // What it loads holds up every thread, so the first calls of agents get a moment before it.
  devices.emplace(DeviceLine::Services{agents.ground(), deviceHeard, agents.records().reviewComments,
                                       agents.records().reviewDevices});
  const FolderLook settings(PlimCore::PlimFolder::path(), [post] { post(lookAnew()); });
  watch.ready();
  devices->joins(host);
  beginUpdates(host);
  if (launch.on(PlimCore::LaunchSwitch::menuBar)) screen.offerAgentScreen();
  post(vaultChanged());
  const auto leave = [&] {
    endWatch.begin();
    devices->leaves(host);
    endWork(host);  // it works with the screen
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
