#include "plim-host/Host/AgentServices.h"

#include "Base/Threads/Mailbox.h"
#include "Desktop/Input/PersonInput.h"
#include "Desktop/Session/Session.h"
#include "PlimCore/Admission/Approvals.h"
#include "PlimCore/Admission/Arbiter.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Person/PlimNeeds.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Records/AgentDeeds.h"
#include "PlimCore/Records/CardAnswers.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Actions/HostSink.h"
#include "PlimHost/Approval/ApprovalQueueNet.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Capture/AgentCapture.h"
#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Log/HostLog.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Observer/HostObserver.h"
#include "PlimHost/Person/CardNumbers.h"
#include "PlimHost/Person/CommentFile.h"
#include "PlimHost/Person/ListFile.h"
#include "PlimHost/Person/MachineFile.h"
#include "PlimHost/Person/PairHost.h"
#include "PlimHost/Person/StopFile.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/SecretFrames.h"
#include "PlimHost/Review/ReviewInbox.h"
#include "PlimHost/Secrets/FileFilter.h"
#include "PlimHost/Shell/RecipeDisk.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimHost/Trails/TrailsFile.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "PlimMCP/Calls/CallKeeper.h"
#include "PlimMCP/Comments/CommentShelf.h"
#include "PlimMCP/Door/AgentDoor.h"
#include "PlimMCP/Files/FileLinks.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/Keys/KeyRequest.h"
#include "PlimMCP/Pairing/PairWindow.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/Shell/ShellPasses.h"
#include "PlimMCP/SignIn/Grants.h"
#include "PlimMCP/SignIn/SignIn.h"
#include "PlimMCP/SignIn/TokenGuard.h"
#include "PlimMCP/Tools/ToolCatalog.h"
#include "PlimMCP/TrailTools/TrailDoor.h"
#include "PlimTrails/TrailFolder.h"
#include "plim-host/Host/Agents.h"
#include "plim-host/Host/HostDesktop.h"
#include "plim-host/Options/OptionBook.h"

namespace plim_host {
namespace {

using PlimCore::Policy;

PlimCore::AgentSettings agentSettings() { return {.shell = ShellFile::load(), .browser = BrowserFile::load()}; }

}  // namespace

/// In the order in which they are built; each uses those above it.
struct AgentServices::Parts {
  const Policy& policy = Policy::standard();
  const Base::Clock& clock = Base::monotonicClock();
  const Base::WallClock& wall = Base::systemWallClock();
  const Base::Path folder = PlimCore::PlimFolder::path();
  const Launch& launch;
  const Post post;
  const bool agentsStopped = StopFile::load();  // by the person, before this run
  HostDesktop desktop{policy};
  FileFilter filter{policy};
  const PlimMCP::ReadVaultNames vaultNames = [this] { return PlimMCP::vaultNames(*filter.parts().store); };

  // What is kept for the person. Each writer ends before its book, which it reads for the last time then.
  const ListFile<PlimCore::AgentDeed> deedsFile{folder / "agent-deeds.json", logLine};
  PlimCore::AgentDeeds deeds{static_cast<size_t>(policy.agentDeedsKept), wall, filter, deedsFile.load(),
                             [this] { deedsWriter.changed(); }};
  ListWriter<PlimCore::AgentDeed> deedsWriter{deedsFile, [this] { return deeds.all(); }};
  const ListFile<PlimCore::CardAnswer> cardsFile{folder / "card-answers.json", logLine};
  PlimCore::CardAnswers cards{static_cast<size_t>(policy.cardAnswersKept), wall, cardsFile.load(),
                              [this] { cardsWriter.changed(); }};
  ListWriter<PlimCore::CardAnswer> cardsWriter{cardsFile, [this] { return cards.all(); }};
  const ListFile<PlimCore::PlimNeed> needsFile{folder / "needs.json", logLine};
  PlimCore::PlimNeeds needs{static_cast<size_t>(policy.needsKept), needsFile.load(),
                            [this](const auto& all) { needsFile.keep(all); }};
  CommentFile comments{folder, {policy, clock, wall, logLine}};
  PlimMCP::CommentShelf commentShelf{comments.board(),
                                     [this](const std::string& name) { return comments.picture(name); }};
  ReviewComments reviewComments{comments, wall, logLine};
  ReviewInbox reviewInbox{folder, {policy, reviewComments, wall, logLine}};
  RecipeDisk recipes{policy};
  PlimTrails::TrailFolder trailFolder{
      PlimCore::FileShare::normalize(policy.trailFolder, Base::homeFolder().string()).value()};
  PlimMCP::TrailDoor trails{trailFolder, [] { return TrailsFile::load() == TrailsFile::Run::on; }};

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
       .standing = [] { return ApprovalsFile::load().auto_; },
       .vaultOpen = [this] { return filter.parts().gate->isOpen(); },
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
  HostLog log{{filter, deeds, *filter.parts().uses, [this](AgentSight sight) { post(agentSeen(std::move(sight))); }}};
  PlimCore::SessionCore core;
  AgentKeyFile keyFile{folder, logLine};
  PlimMCP::KeyBook keys{wall, keyFile};
  PlimMCP::ClientNames names;

  /// What belongs to one door alone: a shell command of a remote agent never acts with the rights of a local one.
  struct Door {
    std::unique_ptr<PlimMCP::ShellPasses> passes;
    std::unique_ptr<PlimMCP::CoreRunner> runner;
    std::unique_ptr<PlimMCP::MCPServer> server;
  };
  Door local, remote;

  // Agents from elsewhere.
  GrantFile grantFile{folder, logLine};
  PlimMCP::Grants grants{policy, wall, grantFile};
  PlimMCP::SignIn signIn{{.policy = policy,
                          .clock = clock,
                          .grants = grants,
                          .show = [](const auto& card) { logLine("sign-in: " + card.asker + " asks to connect"); },
                          .gone = [](int64_t) {},
                          .agentKeys = &keys,
                          .cards = &cards}};
  PlimMCP::TokenGuard guard{policy, clock};
  PairFile pairFile{folder, logLine};
  PlimMCP::PairWindow pairWindow{policy, clock, wall};
  FileDisk disk{policy};
  PlimMCP::FileLinks files{disk, clock, policy, [this](const std::string& path, size_t bytes) {
                             logLine("files: " + std::to_string(bytes) + " bytes arrived at " + path);
                             post(agentSeen({.acted = {"remote", "fileArrived", std::nullopt}}));
                           }};

  const bool hasSignIn;  // whether there is a door for agents from elsewhere

  std::unique_ptr<Desktop::PersonInput> person;  // holds agents back
  Base::Task look;                               // at the desktop, while the door opens already

  Parts(const Launch& launch, Post post)
      : launch(launch),
        post(std::move(post)),
        core({.policy = policy,
              .settings = agentSettings(),
              .allowedApps = allowedApps(launch),
              .home = Base::homeFolder().string(),
              .agentsStopped = agentsStopped},
             {sink, log, confirmer, clock, filter, agentSettings, {}}),
        hasSignIn(launch.mcpRemotePort != 0) {
    reviewInbox.start();
    person = Desktop::watchPerson([this] { core.noteHumanInput(); });
    look = Base::Task("plim.look", [this] {
      // Programs that start after this show themselves to the host; keys that a crash left changed are put back.
      desktop.accessibility->trusted();
      desktop.input->allowed();
    });
  }

  static std::optional<PlimCore::Arbiter::Apps> allowedApps(const Launch& launch) {
    if (!launch.agentApps) return std::nullopt;
    return PlimCore::Arbiter::Apps(launch.agentApps->begin(), launch.agentApps->end());
  }
};

AgentServices::AgentServices(const Launch& launch, Post post)
    : parts_(std::make_unique<Parts>(launch, std::move(post))) {}

AgentServices::~AgentServices() { ShellRun::endAll(); }

const ReviewComments& AgentServices::reviewComments() const { return parts_->reviewComments; }

Host AgentServices::host() {
  Parts& it = *parts_;
  const std::vector<std::string> languages = it.desktop.session->languages();
  return {.policy = it.policy,
          .core = it.core,
          .confirmer = it.confirmer,
          .desktop = it.desktop,
          .reader = it.reader,
          .timer = it.desktop.timer,
          .post = it.post,
          .launch = it.launch,
          .optionBook = optionBook(),
          .language = PlimWords::langOfTag(languages.empty() ? std::nullopt : std::optional(languages.front())),
          .agentsStopped = it.agentsStopped};
}

std::shared_ptr<PlimMCP::AgentDoor> AgentServices::door(PlimCore::AgentDoor which, const std::string& address) {
  Parts& it = *parts_;
  bool isRemote = which == PlimCore::AgentDoor::remote;
  Parts::Door& own = isRemote ? it.remote : it.local;
  own.passes = std::make_unique<PlimMCP::ShellPasses>(it.policy, it.clock);
  own.runner = std::make_unique<PlimMCP::CoreRunner>(PlimMCP::RunnerServices{
      .core = it.core,
      .clock = it.clock,
      .wall = it.wall,
      .policy = it.policy,
      .filter = it.filter,
      .ids = PlimCore::IDRun::shared(),
      .door = which,
      .note = [](const std::string& line, const PlimMCP::Caller&) { logLine(line); },
      .reading = [&it, which](const std::string& tool,
                              const PlimMCP::Caller& caller) { it.log.read(tool, which, caller.client); },
      .calls = [&it](PlimCore::AgentCall call) { it.calls.add(std::move(call)); },
      .observer = &it.observer,
      .files = isRemote ? &it.files : nullptr,
      .agentKeys = &it.keys,
      .desk = &it.confirmer,
      .comments = &it.commentShelf,
      .recipes = &it.recipes,
      .needs = &it.needs,
      .trails = &it.trails,
      .passes = own.passes.get(),
      .address = address});
  own.server = std::make_unique<PlimMCP::MCPServer>("dev", PlimMCP::ToolCatalog::all(), *own.runner, it.names);
  return std::make_shared<PlimMCP::AgentDoor>(*own.server);
}

void AgentServices::admitPasses(PlimMCP::AgentDoor& door, PlimCore::AgentDoor which) {
  PlimMCP::ShellPasses& passes = which == PlimCore::AgentDoor::remote ? *parts_->remote.passes : *parts_->local.passes;
  door.recognise([&passes](const std::string& given) { return passes.caller(given); });
}

std::shared_ptr<PlimMCP::AgentDoor> AgentServices::localDoor(const std::string& token, const std::string& address) {
  auto made = door(PlimCore::AgentDoor::local, address);
  made->recognise(PlimMCP::tokenFileCaller(token));
  PlimMCP::addAgentKeys(*made, parts_->keys);
  if (parts_->hasSignIn) PlimMCP::addKeyRequests(*made, parts_->signIn, parts_->vaultNames);
  admitPasses(*made, PlimCore::AgentDoor::local);
  return made;
}

std::shared_ptr<PlimMCP::AgentDoor> AgentServices::remoteDoor(const std::string& address) {
  auto made = door(PlimCore::AgentDoor::remote, address);
  PlimMCP::addGrants(*made, parts_->grants);
  PlimMCP::addAgentKeys(*made, parts_->keys);
  admitPasses(*made, PlimCore::AgentDoor::remote);
  PlimMCP::addSignIn(*made, parts_->signIn);
  PlimMCP::addKeyRequests(*made, parts_->signIn, parts_->vaultNames);
  parts_->disk.makeShares(logLine);
  PlimMCP::addFileLinks(*made, parts_->files);
  PlimMCP::Pairing pairing =
      PairHost::pairing(parts_->pairFile, parts_->pairWindow, parts_->keys, parts_->confirmer, parts_->policy);
  pairing.names = parts_->vaultNames;
  pairing.remoteURL = [] { return RemoteDoorFile::load().value_or(RemoteDoorFile::State()).url; };
  PlimMCP::addPairing(*made, std::move(pairing));
  made->guardWith(parts_->guard);
  return made;
}

}  // namespace plim_host
