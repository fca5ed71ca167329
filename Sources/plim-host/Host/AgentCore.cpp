#include "plim-host/Host/AgentCore.h"

#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Person/StopFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "plim-host/Host/AgentDesktop.h"
#include "plim-host/Host/HostRecords.h"
#include "plim-host/Host/HostReports.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Loop/AgentSeen.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

PlimCore::AgentSettings settings() { return {.shell = ShellFile::load(), .browser = BrowserFile::load()}; }

std::optional<PlimCore::Arbiter::Apps> allowedApps(const Launch& launch) {
  if (!launch.agentApps) return std::nullopt;
  return PlimCore::Arbiter::Apps(launch.agentApps->begin(), launch.agentApps->end());
}

}  // namespace

AgentCore::AgentCore(const Ground& ground, HostSecrets& secrets, HostReports& reports, HostRecords& records,
                     PersonAnswers& answers, AgentDesktop& desktop)
    : wasStopped(StopFile::load()),
      log({secrets.filter, records.deeds, *secrets.filter.parts().uses,
           [post = ground.post](AgentSight sight) { post(agentSeen(std::move(sight))); }}),
      core({.policy = ground.policy,
            .settings = settings(),
            .allowedApps = allowedApps(ground.launch),
            .appsNote = ground.launch.agentAppsNote,
            .home = Base::homeFolder().string(),
            .agentsStopped = wasStopped},
           {desktop.sink, log, answers.confirmer, answers.yeses, ground.clock, secrets.filter, settings,
            [&reports](const PlimCore::HumanTouch& touch) { reports.traces.add(touch); }}),
      person(Desktop::watchPerson([this, &desktop](bool throughProgram) {
        if (!throughProgram) desktop.desktop.pressed = Base::monotonicClock().now();
        // An agent's command may press keys as well, as xdotool does.
        if (!throughProgram || !ShellRun::worksScreen()) core.noteHumanInput();
      })) {}

AgentCore::~AgentCore() { ShellRun::endAll(); }

void AgentCore::equip(PlimMCP::RunnerServices& tools) {
  tools.reading = [this, door = tools.door](const std::string& tool, const PlimMCP::Caller& caller) {
    log.read(tool, door, caller.client);
  };
}

}  // namespace plim_host
