#include "plim-host/Host/HostReports.h"

#include "Base/Random.h"
#include "Base/Text/URL.h"
#include "PlimHost/Log/HostRunFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Secrets/ServiceKey.h"
#include "PlimHost/Updates/AppBundle.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "plim-host/Host/HostSecrets.h"

namespace plim_host {
namespace {

std::optional<PlimCore::HostPulse::Beat> lastRun(const Ground& ground, const PlimCore::SecretFilter& filter) {
  auto news = PlimCore::HostPulse::previousRun(HostRunFile::begin(ground.wall.since1970()));
  if (news && news->error) news->error = filter.hide(*news->error, PlimCore::TextSource::summary);
  return news;
}

}  // namespace

HostReports::HostReports(const Ground& ground, const HostSecrets& secrets)
    : commit(AppBundle::own() ? AppBundle::own()->info().PlimCommit : std::nullopt),
      line{ground.web, [&secrets](const std::string& item) { return serviceKey(secrets.filter, item); }, logLine},
      traces({ground.policy, line, secrets.filter, ground.clock, ground.wall, ground.folder}),
      pulse({ground.policy, line, ground.clock, ground.wall, commit}, lastRun(ground, secrets.filter)) {
  if (commit && Base::isSetUp(ground.policy.approvalObservationURL)) {
    observations.emplace(ApprovalObservationSender::Services{ground.policy, line, ground.clock,
                                                             ground.folder / "approval-observations"});
  }
}

void HostReports::equip(PlimMCP::RunnerServices& tools) {
  tools.calls = [this, keep = std::move(tools.calls)](PlimCore::AgentCall call) {
    traces.add(call);
    keep(std::move(call));
  };
}

QueueLine::Observe HostReports::observe() {
  return [this](const std::string& requestID, auto route, const auto& evidence) {
    if (!observations) return;
    observations->add(
        PlimMCP::ApprovalObservation::of(requestID, route, evidence, Base::Date::now().since1970, commit.value()));
  };
}

}  // namespace plim_host
