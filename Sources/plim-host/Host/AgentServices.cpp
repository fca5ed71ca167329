#include "plim-host/Host/AgentServices.h"

#include "Desktop/Session/Session.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Door/MCPListener.h"
#include "PlimHost/Fill/ChromeHelper.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/OwnLanguage.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimHost/Updates/AppUpdater.h"
#include "PlimMCP/Dispatch/AgentTools.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Shell/ShellPasses.h"
#include "PlimMCP/Tools/ToolCatalog.h"
#include "plim-host/Devices/Pairing.h"
#include "plim-host/Devices/RemoteDoorNews.h"
#include "plim-host/Host/AgentCore.h"
#include "plim-host/Host/AgentDesktop.h"
#include "plim-host/Host/Credentials.h"
#include "plim-host/Host/FileExchange.h"
#include "plim-host/Host/FolderLook.h"
#include "plim-host/Host/HostFill.h"
#include "plim-host/Host/HostHandoffs.h"
#include "plim-host/Host/HostRecords.h"
#include "plim-host/Host/HostReports.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Host/VaultInputHost.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostHistory.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/RemoteDoorState.h"
#include "plim-host/Loop/UpdateWatch.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

std::vector<PlimMCP::ToolDefinition> toolsOf(const PlimMCP::RunnerServices& has) {
  std::vector<PlimMCP::ToolDefinition> tools =
      has.observer && has.observer->hasBrowser() ? PlimMCP::ToolCatalog::all() : PlimMCP::ToolCatalog::withoutBrowser();
  if (has.vaultInput) tools.push_back(PlimMCP::ToolCatalog::vaultInput());
  return tools;
}

/// What belongs to one door alone: a shell command of a remote agent never acts with the rights of a local one.
struct Door {
  Door(PlimMCP::RunnerServices services, const std::vector<Capability*>& capabilities, PlimMCP::Sessions& sessions)
      : passes(services.policy, services.clock),
        runner([&] {
          for (Capability* each : capabilities) each->equip(services);
          services.passes = &passes;
          return std::move(services);
        }()),
        server("dev", toolsOf(runner), runner, sessions,
               runner.door == PlimCore::AgentDoor::remote ? MCPListener::mostFromElsewhere
                                                          : System::Server::mostConnections()) {}

  PlimMCP::ShellPasses passes;
  PlimMCP::AgentTools runner;
  PlimMCP::MCPServer server;
};

}  // namespace

/// In the order in which they are built; each uses those above it, and they end in the reverse order.
struct AgentServices::Parts {
  const Ground ground;
  HostSecrets secrets{ground};
  HostReports reports{ground, secrets};
  HostRecords records{ground, secrets.filter};
  PersonAnswers answers{ground, secrets, reports, records.cards};
  AgentDesktop desktop{ground, secrets, answers};
  AgentCore core{ground, secrets, reports, records, answers, desktop};
  Credentials credentials{ground, secrets, answers, records.cards};
  HostHandoffs handoffs{ground, secrets, answers, credentials};
  VaultInputHost input{ground, secrets, answers, credentials};
  FileExchange files{ground, core.core, records.deeds};
  HostFill fill{ground, secrets, answers, desktop, core, ownLanguage()};

  /// Each adds itself to the doors, in this order.
  const std::vector<Capability*> capabilities = {
      &secrets,      //
      &records,      //
      &reports,      //
      &answers,      //
      &desktop,      //
      &core,         //
      &credentials,  //
      &handoffs,     //
      &input,        //
      &files,        //
  };

  const AppUpdater updater{ground.web};
  PlimMCP::Sessions sessions;
  std::unique_ptr<Door> local, remote;
  std::optional<Base::Date> paired = PairingStore::devicesChanged();
  const FolderLook folder{ground.folder, ChromeHelper::folder(), [this] { lookAnew(); }};  // ends first

  std::shared_ptr<PlimMCP::ToolDoor> open(PlimCore::AgentDoor which, const std::string& address);
  void lookAnew();
  /// Those of the host's subjects that begin with something of these services.
  Subjects subjects();
};

AgentServices::AgentServices(const Launch& launch, Post post)
    : parts_(new Parts{.ground = {.launch = launch, .post = std::move(post)}}) {}

AgentServices::~AgentServices() = default;

/// After a change of settings, keys, sign-ins or pairings, whoever made it. Nothing counts before the guard has looked.
/// Commands and questions end with what their agent came in with, or may do.
void AgentServices::Parts::lookAnew() {
  Base::runGuarded("settings guard", [&] { core.guard.look(); });
  Base::runGuarded("chrome extension", ChromeHelper::keep);
  ShellRun::endLapsed(ShellFile::load());
  answers.confirmer.endLapsed();
  Base::runGuarded("cards", [&] {
    input.endLapsed();
    PlimMCP::Handoff::endLapsed(handoffs.handoffs);
  });
  const std::optional<Base::Date> now = PairingStore::devicesChanged();
  if (std::exchange(paired, now) != now) ground.post(devicesChanged());
  ground.post({"settingsWritten", [](Host& host) { host.vault.lockAsChosen(host.policy); }});
}

std::shared_ptr<PlimMCP::ToolDoor> AgentServices::Parts::open(PlimCore::AgentDoor which, const std::string& address) {
  std::unique_ptr<Door>& own = which == PlimCore::AgentDoor::remote ? remote : local;
  own = std::make_unique<Door>(
      PlimMCP::RunnerServices{.core = core.core,
                              .clock = ground.clock,
                              .wall = ground.wall,
                              .policy = ground.policy,
                              .filter = secrets.filter,
                              .ids = PlimCore::IDRun::shared(),
                              .door = which,
                              .note = [](const std::string& line, const PlimMCP::Caller&) { logLine(line); },
                              .address = address},
      capabilities, sessions);
  auto door = std::make_shared<PlimMCP::ToolDoor>(own->server);
  for (Capability* each : capabilities) each->extend(*door, which);
  if (which == PlimCore::AgentDoor::remote) {
    door->onCall([this](const PlimMCP::Caller& caller) {
      const std::optional<std::string> name = sessions.nameOf(caller);
      ground.post(remoteCalled(name ? name : caller.client));
    });
  }
  door->recognise([&passes = own->passes](const std::string& given) { return passes.caller(given); });
  return door;
}

std::shared_ptr<PlimMCP::ToolDoor> AgentServices::localDoor(const std::string& address) {
  return parts_->open(PlimCore::AgentDoor::local, address);
}

void AgentServices::letIn(PlimMCP::ToolDoor& localDoor, const std::string& token) {
  // An agent from elsewhere that reads it in a window would come in by this door.
  parts_->secrets.filter.parts().seen->put(token, "");
  localDoor.openTo(token);
}

std::shared_ptr<PlimMCP::ToolDoor> AgentServices::remoteDoor(const std::string& address) {
  return parts_->open(PlimCore::AgentDoor::remote, address);
}

const Ground& AgentServices::ground() const { return parts_->ground; }
HostRecords& AgentServices::records() { return parts_->records; }
AgentDesktop& AgentServices::desktop() { return parts_->desktop; }

Subjects AgentServices::Parts::subjects() {
  Subjects made(ground.policy);
  RemoteDoorState& door = made;
  door.watch.open = ground.launch.mcpRemotePort != 0;
  door.countSignIns = [this] { return static_cast<int64_t>(credentials.grantFile.load().size()); };
  HostHistory& history = made;
  history = records.history();
  BrowserShown& browser = made;
  browser.browser = &desktop.browser.browser;
  UpdateWatch& update = made;
  update.updater = &updater;
  update.tabs = BrowserFile::tabs;
  return made;
}

Host AgentServices::host() {
  Parts& it = *parts_;
  HostDesktop& desktop = it.desktop.desktop;
  return {.policy = it.ground.policy,
          .core = it.core.core,
          .confirmer = it.answers.confirmer,
          .desktop = desktop,
          .reader = it.desktop.reader,
          .vault = it.secrets.vault,
          .fieldFill = it.fill.fields,
          .timer = desktop.timer,
          .post = it.ground.post,
          .launch = it.ground.launch,
          .optionBook = optionBook(),
          .language = ownLanguage(),
          .subjects = it.subjects(),
          .agentsStopped = it.core.wasStopped,
          .answered = &it.records.cards,
          .seen = &it.answers.seen,
          .signIn = &it.credentials.signIn,
          .pairWindow = &it.credentials.pairWindow,
          .filter = &it.secrets.filter,
          .input = &it.desktop.input};
}

}  // namespace plim_host
