#include "plim-host/Host/AgentCore.h"

#include <unistd.h>

#include <algorithm>

#include "Base/Text/OneLine.h"
#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimHost/Settings/StopFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "System/Processes/Programs.h"
#include "System/Processes/Under.h"
#include "plim-host/Host/AgentDesktop.h"
#include "plim-host/Host/HostRecords.h"
#include "plim-host/Host/HostReports.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Loop/AgentSeen.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimWords::phrase;

PlimCore::AgentSettings settings() { return {.shell = ShellFile::load(), .browser = BrowserFile::load()}; }

/// Waits for the person, who is asked with two buttons and agrees with the second. Missing for a no; else the key of
/// the paired device on which they said yes, empty where it was none.
std::optional<std::string> agrees(PlimMCP::PhoneConfirmer& desk, PlimMCP::PersonDesk::Pick pick) {
  constexpr int64_t yes = 1;
  pick.owner = {yes};
  // The host asks for itself, whichever agent's call led here.
  const auto asker = PlimCore::Actor::current.with(PlimCore::Actor::human("plim"));
  try {
    while (!Base::currentStop().stop_requested()) {
      const PlimMCP::PersonDesk::Answer answer = desk.choose(pick);
      if (std::holds_alternative<PlimMCP::Picked::StillAsking>(answer.picked.value)) continue;
      return answer.picked.button() == yes ? std::optional(answer.by.value_or("")) : std::nullopt;
    }
  } catch (const PlimCore::CannotAsk& error) {
    logLine(pick.key + ": " + error.what());
  }
  return std::nullopt;
}

/// An agent may have changed the file with an editor.
PlimMCP::PersonDesk::Pick cardOf(const SettingsGuard::Change& change) {
  PlimMCP::PersonDesk::Pick pick{.key = "settings " + change.file + " " + change.difference.value_or(change.kept)};
  if (change.difference) {
    pick.text = phrase("에이전트가 일하는 동안 plim의 설정 파일 %@이(가) 바뀌어서 되돌려 놓았어요. 바뀐 대로 할까요?",
                       change.file);
    pick.buttons = {phrase("되돌린 대로"), phrase("바뀐 대로")};
    if (!change.difference->empty()) pick.value = change.difference;
  } else {
    pick.text = phrase(
        "에이전트가 일하는 동안 plim의 설정 파일 %@이(가) 바뀌어서 되돌려 놓았어요. 바뀐 것을 여기에 다 "
        "보일 수 없어요. 쓰려면 에이전트가 쉴 때 직접 제자리에 놓아 주세요.",
        change.file);
    pick.buttons = {phrase("되돌린 대로")};
  }
  for (const PlimWords::Phrase& each : change.loosens) pick.text = phrase("%@\n%@", pick.text, each);
  if (!change.kept.empty()) pick.note = phrase("바뀐 파일은 그 옆에 %@(으)로 있어요.", change.kept);
  return pick;
}

/// Whoever agrees to a changed settings file has loosened what it loosens.
std::optional<SettingsGuard::Yes> agreesTo(const SettingsGuard::Change& change, PlimMCP::PhoneConfirmer& desk) {
  const std::optional<std::string> by = agrees(desk, cardOf(change));
  if (!by) return std::nullopt;
  return [by = Base::unlessEmpty(*by)](const std::function<void()>& put) { Guards::noting(by, put); };
}

/// An agent may have typed the command into a terminal.
PlimMCP::PersonDesk::Pick cardOf(const std::string& command) {
  constexpr size_t longest = 200;
  const std::string shown = Base::onOneLine(command), start = Base::shortened(shown, longest);
  return {.key = "command " + command,
          .text = phrase("에이전트가 일하는 곳에서 plim의 설정을 바꾸는 명령이 실행됐어요. 이 명령을 허용할까요?\n%@",
                         start),
          .buttons = {phrase("거절"), phrase("허용")},
          .value = start == shown ? std::nullopt : std::optional(shown)};
}

/// Only an installed plim starts again by itself.
bool restartsOnYes(Base::Task& restart, PlimMCP::PhoneConfirmer& desk, const PlimCore::Policy& policy) {
  if (!System::isReplaced() || !ServiceCommands::isThisProcess()) return false;
  const PlimMCP::PersonDesk::Pick card{.key = "restart",
                                       .text = phrase("plim를 다시 시작할까요? 프로그램이 바뀌었어요."),
                                       .buttons = {phrase("나중에"), phrase("지금 다시 시작")}};
  if (!agrees(desk, card)) return false;
  restart = ServiceCommands::restartSoon(policy);
  return true;
}

/// Whether the process runs in an agent's command, or in a terminal in which one has worked.
bool isAgents(pid_t process, const PlimCore::SessionCore& core) {
  return System::isInAgentShell(process) || System::isUnder(core.agentsTerminals(), process);
}

/// Whether an agent may have told the process what to do.
bool mayBeAgents(pid_t process, const PlimCore::SessionCore& core, Desktop::Apps& apps) {
  const std::vector<pid_t> above = System::ancestorsOf(process);
  if (!above.empty() && above.front() == getpid()) return false;
  if (core.isAgentAtScreen() || isAgents(process, core)) return true;
  if (core.agentsTerminals().empty()) return false;
  // What has left its terminal, or runs in several at once, can be anybody's.
  return std::ranges::none_of(above, [&](pid_t each) {
    const std::optional<Desktop::App> app = apps.ofPid(each);
    return app && app->terminal;
  });
}

PlimCore::HandUse useOf(const Desktop::PersonInput::Touch& touch) {
  if (!touch.isPress()) return PlimCore::HandUse::moves;
  if (!touch.writes) return PlimCore::HandUse::picks;
  return touch.confirms ? PlimCore::HandUse::confirms : PlimCore::HandUse::writes;
}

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
      guard({.folder = ground.folder,
             .isAgentAtWork = [this](double ago) { return core.isAgentAtScreen(ago) || ShellRun::hasRun(ago); },
             .agrees = [&answers](const auto& change) { return agreesTo(change, answers.confirmer); },
             .log = logLine}),
      core({.policy = ground.policy,
            .settings = settings(),
            .allowedApps = allowedApps(ground.launch),
            .appsNote = ground.launch.agentAppsNote,
            .home = Base::homeFolder().string(),
            .agentsStopped = wasStopped},
           {desktop.sink, log, answers.confirmer, answers.yeses, ground.clock, desktop.desktop.activity, secrets.filter,
            [this] {
              guard.look();
              return settings();
            },
            [&reports](const PlimCore::HumanTouch& touch) { reports.traces.add(touch); },
            [&answers] { answers.confirmer.endQuestions(); }}),
      commands(CommandLeave::give(
          {.isAgents = [this, &desktop](pid_t process) { return mayBeAgents(process, core, *desktop.desktop.apps); },
           .agrees = [&answers](const auto& command) { return agrees(answers.confirmer, cardOf(command)); },
           .restarts = [this, &answers,
                        &policy = ground.policy] { return restartsOnYes(restart, answers.confirmer, policy); },
           .loosens = [this](const auto& file, const auto& bytes) { return guard.loosens(file, bytes); },
           .log = logLine})),
      person(Desktop::watchPerson([this, &desktop](const Desktop::PersonInput::Touch& touch) {
        if (touch.isPress() && !touch.throughProgram) desktop.desktop.activity.note(PlimCore::Deed::presses);
        // An agent's command may press keys as well, as xdotool does.
        if (touch.throughProgram && ShellRun::worksScreen()) return;
        desktop.keyboard.presses(touch);
        core.noteHumanInput(useOf(touch));
      })) {
  answers.isAgents = [this](pid_t process) { return isAgents(process, core); };
}

AgentCore::~AgentCore() { ShellRun::endAll(); }

void AgentCore::equip(PlimMCP::RunnerServices& tools) {
  tools.reading = [this, door = tools.door](const std::string& tool, const PlimMCP::Caller& caller) {
    log.read(tool, door, caller.client);
  };
}

}  // namespace plim_host
