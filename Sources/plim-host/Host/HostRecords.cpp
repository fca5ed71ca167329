#include "plim-host/Host/HostRecords.h"

#include <sys/timex.h>

#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/NeedsFile.h"
#include "PlimHost/Trails/TrailsFile.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "plim-host/Options/HistoryNews.h"

namespace plim_host {
namespace {

/// How long calls are kept. One start with a wrong clock would else let all of them go.
double daysOfCalls(const PlimCore::Policy& policy) {
  constexpr long unknown = 16'000'000;  // the largest error that the system tells, in microseconds
  timex clock{};
  const bool isSynchronised = adjtimex(&clock) >= 0 && clock.maxerror < unknown;
  return isSynchronised ? static_cast<double>(policy.agentCallsDays) : PlimMCP::CallKeeper::Kept().days;
}

}  // namespace

HostRecords::HostRecords(const Ground& ground, const PlimCore::SecretFilter& filter)
    : deedsFile(ground.folder / "agent-deeds.json", logLine),
      deeds(static_cast<size_t>(ground.policy.agentDeedsKept), ground.wall, filter, deedsFile.load(),
            [this, post = ground.post] {
              // A command may end this host, and its deed would be gone with it.
              const PlimCore::AgentDeed deed = deeds.newest();
              if (deed.ask.name == Base::textOf(PlimCore::ActionName::shell)) deedsFile.note(deed);
              deedsWriter.changed();
              post(historyChanged());
            }),
      cardsFile(ground.folder / "card-answers.json", logLine),
      cards(static_cast<size_t>(ground.policy.cardAnswersKept), ground.wall, cardsFile.load(),
            [this, post = ground.post] {
              cardsWriter.changed();
              post(historyChanged());
            }),
      needsFile(ground.folder / "needs.json", logLine),
      needs(static_cast<size_t>(ground.policy.needsKept), loadNeeds(needsFile, ground.clock, ground.wall, logLine),
            [this, post = ground.post](const auto& all) {
              needsFile.keep(all);
              post(historyChanged());
            }),
      comments(ground.folder,
               {ground.policy, ground.clock, ground.wall, logLine, [post = ground.post] { post(historyChanged()); }}),
      reviewComments(comments, ground.wall, logLine),
      reviewDevices(ground.folder),
      reviewInbox(ground.folder, {ground.policy, reviewComments, ground.wall, logLine}),
      recipes(ground.policy),
      trailFolder(PlimCore::FileShare::normalize(ground.policy.trailFolder, Base::homeFolder().string()).value()),
      trails{trailFolder, [] { return TrailsFile::load() == TrailsFile::Run::on; }},
      calls({},
            {.now = ground.wall.since1970(),
             .days = daysOfCalls(ground.policy),
             .most = static_cast<size_t>(ground.policy.agentCallsKept)},
            logLine) {
  needs.goOnAfter([this] { return needsFile.lastNumber(); });
  reviewInbox.start();
}

void HostRecords::equip(PlimMCP::RunnerServices& tools) {
  tools.calls = [this](PlimCore::AgentCall call) { calls.add(std::move(call)); };
  tools.comments = &commentShelf;
  tools.recipes = &recipes;
  tools.needs = &needs;
  tools.trails = &trails;
}

HostHistory HostRecords::history() {
  return {.logs =
              [this] {
                return HistoryBook::Logs{deeds.all(), cards.all(), comments.board().all(), needs.all()};
              },
          .picture = [this](const std::string& name) { return comments.picture(name); }};
}

}  // namespace plim_host
