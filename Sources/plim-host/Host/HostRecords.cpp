#include "plim-host/Host/HostRecords.h"

#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Trails/TrailsFile.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace plim_host {

HostRecords::HostRecords(const Ground& ground, const PlimCore::SecretFilter& filter)
    : deedsFile(ground.folder / "agent-deeds.json", logLine),
      deeds(static_cast<size_t>(ground.policy.agentDeedsKept), ground.wall, filter, deedsFile.load(),
            [this] { deedsWriter.changed(); }),
      cardsFile(ground.folder / "card-answers.json", logLine),
      cards(static_cast<size_t>(ground.policy.cardAnswersKept), ground.wall, cardsFile.load(),
            [this] { cardsWriter.changed(); }),
      needsFile(ground.folder / "needs.json", logLine),
      needs(static_cast<size_t>(ground.policy.needsKept), needsFile.load(),
            [this](const auto& all) { needsFile.keep(all); }),
      comments(ground.folder, {ground.policy, ground.clock, ground.wall, logLine}),
      reviewComments(comments, ground.wall, logLine),
      reviewInbox(ground.folder, {ground.policy, reviewComments, ground.wall, logLine}),
      recipes(ground.policy),
      trailFolder(PlimCore::FileShare::normalize(ground.policy.trailFolder, Base::homeFolder().string()).value()),
      trails{trailFolder, [] { return TrailsFile::load() == TrailsFile::Run::on; }},
      calls({},
            {.now = ground.wall.since1970(),
             .days = static_cast<double>(ground.policy.agentCallsDays),
             .most = static_cast<size_t>(ground.policy.agentCallsKept)},
            logLine) {
  reviewInbox.start();
}

void HostRecords::equip(PlimMCP::RunnerServices& tools) {
  tools.calls = [this](PlimCore::AgentCall call) { calls.add(std::move(call)); };
  tools.comments = &commentShelf;
  tools.recipes = &recipes;
  tools.needs = &needs;
  tools.trails = &trails;
}

}  // namespace plim_host
