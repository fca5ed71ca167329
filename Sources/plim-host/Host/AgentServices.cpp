#include "plim-host/Host/AgentServices.h"

#include "Base/Files/JSONFile.h"
#include "Base/Threads/Mailbox.h"
#include "PlimCore/Admission/Approvals.h"
#include "PlimCore/Admission/Arbiter.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Person/PlimNeeds.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Records/AgentDeeds.h"
#include "PlimCore/Records/CardAnswers.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Actions/HostSink.h"
#include "PlimHost/Approval/ApprovalQueueNet.h"
#include "PlimHost/Capture/AgentCapture.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Log/HostLog.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Observer/HostObserver.h"
#include "PlimHost/Person/CardNumbers.h"
#include "PlimHost/Person/CommentFile.h"
#include "PlimHost/Person/ListFile.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/SecretFrames.h"
#include "PlimHost/Secrets/FileFilter.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "PlimMCP/Calls/CallKeeper.h"
#include "PlimMCP/Comments/CommentShelf.h"
#include "PlimMCP/Door/AgentDoor.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/Shell/ShellPasses.h"
#include "PlimMCP/Tools/ToolCatalog.h"
#include "PlimMCP/TrailTools/TrailDoor.h"
#include "PlimTrails/TrailFolder.h"
#include "plim-host/Host/HostDesktop.h"

namespace plim_host {
namespace {

using PlimCore::Policy;

Base::Path inHome(const std::string& path) {
  return path.starts_with("~/") ? Base::homeFolder() / path.substr(2) : Base::Path(path);
}

PlimCore::AutoApproval standingApproval() {
  try {
    return PlimCore::PlimFolder::file<PlimCore::ApprovalSettings>("approvals.json")
        .read()
        .value_or(PlimCore::ApprovalSettings())
        .auto_;
  } catch (const std::exception& error) {
    logLine("approvals.json: " + std::string(error.what()) + "; every card asks");
    return PlimCore::AutoApproval::off;
  }
}

PlimCore::AgentSettings agentSettings() {
  PlimCore::AgentSettings settings{.shell = ShellFile::load()};
  try {
    settings.browser =
        PlimCore::PlimFolder::file<PlimCore::BrowserSettings>("browser.json").read().value_or(settings.browser);
  } catch (const std::exception& error) {
    logLine("browser.json: " + std::string(error.what()));
  }
  return settings;
}

/// A list as the last run of the host left it.
template <class T>
std::vector<T> kept(std::string_view name) {
  return PlimCore::PlimFolder::file<std::vector<T>>(name).loadAnew(logLine, "list");
}

}  // namespace

/// In the order in which they are built; each uses those above it.
struct AgentServices::Parts {
  const Policy& policy = Policy::standard();
  const Base::Clock& clock = Base::monotonicClock();
  const Base::WallClock& wall = Base::systemWallClock();
  const Base::Path folder = PlimCore::PlimFolder::path();
  HostDesktop desktop{policy};
  FileFilter filter{policy};

  // What is kept for the person. Each file ends before its book, which it reads for the last time then.
  PlimCore::AgentDeeds deeds{static_cast<size_t>(policy.agentDeedsKept), wall, filter,
                             kept<PlimCore::AgentDeed>("agent-deeds.json"),
                             [this] { deedsFile.saveLatest([this] { return deeds.all(); }); }};
  ListFile<PlimCore::AgentDeed> deedsFile{folder / "agent-deeds.json", logLine};
  PlimCore::CardAnswers cards{static_cast<size_t>(policy.cardAnswersKept), wall,
                              kept<PlimCore::CardAnswer>("card-answers.json"),
                              [this] { cardsFile.saveLatest([this] { return cards.all(); }); }};
  ListFile<PlimCore::CardAnswer> cardsFile{folder / "card-answers.json", logLine};
  PlimCore::PlimNeeds needs{static_cast<size_t>(policy.needsKept), kept<PlimCore::PlimNeed>("needs.json"),
                            [this](const auto&) { needsFile.saveLatest([this] { return needs.all(); }); }};
  ListFile<PlimCore::PlimNeed> needsFile{folder / "needs.json", logLine};
  CommentFile comments{folder, {policy, clock, wall, logLine}};
  PlimMCP::CommentShelf commentShelf{comments.board(),
                                     [this](const std::string& name) { return comments.picture(name); }};
  PlimTrails::TrailFolder trailFolder{inHome(policy.trailFolder)};
  PlimMCP::TrailDoor trails{trailFolder, [] { return true; }};

  PlimMCP::CallKeeper calls{{},
                            {.now = wall.since1970(),
                             .days = static_cast<double>(policy.agentCallsDays),
                             .most = static_cast<size_t>(policy.agentCallsKept)},
                            logLine};

  // The person's answers.
  System::HTTPS::Client web;
  ApprovalQueueNet queue{{policy, web, clock, wall, folder / "approval-queue.json",
                          Base::homeFolder() / "Library/Logs/queue-porch/host-ask.json", logLine,
                          [](const auto&...) {}}};
  PlimMCP::PhoneConfirmer confirmer{
      {.policy = policy,
       .clock = clock,
       .filter = filter,
       .show = [](const auto& card) { logLine("card " + std::to_string(card.id) + " asks the person"); },
       .gone = [](int64_t) {},
       .remember = ShellFile::allow,
       .log = logLine,
       .cards = &cards,
       .standing = standingApproval,
       .vaultOpen = [] { return false; },
       .queue = &queue,
       .first = firstCardNumber(folder / "cards.json", logLine)}};

  // The desktop.
  AXReader reader{{policy, *desktop.accessibility, *desktop.windows, *desktop.apps, filter, logLine}};
  InputPoster input{*desktop.input, policy};
  HostSink sink{{policy, filter, reader, input, *desktop.apps, *desktop.windows, *desktop.clipboard}};
  AgentCapture shots{{policy, filter, *desktop.capture, *desktop.text, *desktop.windows, *desktop.apps,
                      [this](const Desktop::Rectangle& area) { return secretFrames(reader, area); }}};
  HostObserver observer{{reader, shots, *desktop.apps, *desktop.windows, *desktop.input, *desktop.capture,
                         *desktop.text, *desktop.clipboard, *desktop.session}};

  // The agents' calls.
  HostLog log{filter, deeds};
  PlimCore::SessionCore core;
  PlimMCP::ShellPasses passes{policy, clock};
  PlimMCP::ClientNames names;
  std::unique_ptr<PlimMCP::CoreRunner> localRunner;
  std::unique_ptr<PlimMCP::MCPServer> localServer;

  explicit Parts(const Launch& launch)
      : core({.policy = policy,
              .settings = agentSettings(),
              .allowedApps = allowedApps(launch),
              .home = Base::homeFolder().string()},
             {sink, log, confirmer, clock, filter, agentSettings, {}}) {
    // Programs show themselves to the host when this was asked before they start.
    desktop.accessibility->trusted();
  }

  static std::optional<PlimCore::Arbiter::Apps> allowedApps(const Launch& launch) {
    if (!launch.agentApps) return std::nullopt;
    return PlimCore::Arbiter::Apps(launch.agentApps->begin(), launch.agentApps->end());
  }
};

AgentServices::AgentServices(const Launch& launch) : parts_(std::make_unique<Parts>(launch)) {}

AgentServices::~AgentServices() { ShellRun::endAll(); }

std::shared_ptr<PlimMCP::AgentDoor> AgentServices::localDoor(const std::string& token, const std::string& address) {
  Parts& it = *parts_;
  it.localRunner = std::make_unique<PlimMCP::CoreRunner>(PlimMCP::RunnerServices{
      .core = it.core,
      .clock = it.clock,
      .wall = it.wall,
      .policy = it.policy,
      .filter = it.filter,
      .ids = PlimCore::IDRun::shared(),
      .reading = [&it](
                     const std::string& tool,
                     const PlimMCP::Caller& caller) { it.deeds.read(tool, PlimCore::AgentDoor::local, caller.client); },
      .calls = [&it](PlimCore::AgentCall call) { it.calls.add(std::move(call)); },
      .observer = &it.observer,
      .desk = &it.confirmer,
      .comments = &it.commentShelf,
      .needs = &it.needs,
      .trails = &it.trails,
      .passes = &it.passes,
      .address = address});
  it.localServer =
      std::make_unique<PlimMCP::MCPServer>(PLIM_VERSION, PlimMCP::ToolCatalog::all(), *it.localRunner, it.names);
  auto door = std::make_shared<PlimMCP::AgentDoor>(*it.localServer);
  door->recognise(PlimMCP::tokenFileCaller(token));
  door->recognise([&it](const std::string& given) { return it.passes.caller(given); });
  return door;
}

}  // namespace plim_host
