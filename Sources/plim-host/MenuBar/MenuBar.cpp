#include "plim-host/MenuBar/MenuBar.h"

#include "Desktop/Session/Session.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Owner/MacOwner.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimHost/Shell/ShellRun.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Loop/AgentSeen.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/StopPresses.h"
#include "plim-host/MenuBar/MenuPages.h"
#include "plim-host/MenuBar/MenuPicks.h"

namespace plim_host {
namespace {

constexpr double secondsForTray = 15;

Event commandPicked(MenuCommand command) {
  return {"menu command", [=](Host& host) {
            const auto found = host.ownScreen->commands.find(command);
            if (found != host.ownScreen->commands.end()) found->second(host);
          }};
}

bool asks(const MenuPage& page, int64_t question) {
  return std::ranges::find(page.questions, question, &MenuPage::Question::id) != page.questions.end();
}

/// Some time after an agent's last act. It is no rest while a command still runs.
Event agentRests() {
  return {"agentRests",
          [](Host& host) {
            if (host.lastAgent && ShellRun::isUnderWay()) host.lastAgent->at = Base::monotonicClock().now();
          },
          true};
}

}  // namespace

MenuBar::MenuBar(Host& host, MenuWindows& windows, MacOwner& owner)
    : windows_(windows), timer_(host.timer), post_(host.post), stopped_(host.agentsStopped) {
  // An agent's own command could press what its agent asks for; it may only stop.
  const auto byPerson = [&activity = host.desktop.activity](auto pick) {
    return [&activity, pick = std::move(pick)](const auto&... picked) {
      constexpr double moment = 1;  // seconds from a press until it is let go
      const bool isPersons =
          !ShellRun::worksScreen() || activity.now() - activity.last({PlimCore::Deed::presses}) < moment;
      if (isPersons) return pick(picked...);
      logLine("menu: a press was left out: a command of an agent works the screen");
    };
  };
  windows_.begin(
      {.opened = [post = post_] { post(MenuPicks::optionsWanted()); },
       .stopAgents = [post = post_, stops = host.stops,
                      goOn = byPerson([post = post_] { post(MenuPicks::stopAgents(false)); })](
                         bool stopped) { return stopped ? post(stops->press(MenuPicks::stopAgents(true))) : goOn(); },
       .quality = byPerson([post = post_](int place) { post(MenuPicks::quality(PlimProtocol::StreamQuality(place))); }),
       .answer = byPerson(
           [this, post = post_, &owner](const MenuPage::Question& question, int64_t button, const std::string& typed) {
             const PlimProtocol::PromptChoice choice{question.id, button,
                                                     typed.empty() ? std::nullopt : std::optional(typed)};
             const bool isOwners = std::ranges::find(question.owner, button) != question.owner.end();
             if (!isOwners) return post(MenuPicks::answer(choice));
             post({"menu owner", [=, this, &owner](Host&) { askOwner(owner, question, choice); }});
           }),
       .keepAbove = [post = post_](uint32_t window, bool above) { post(MenuPicks::keepAbove(window, above)); },
       .settle = byPerson([post = post_, &owner](const MenuPage::Waiting& row) {
         owner.ask(*row.action, [=] { post(MenuPicks::option({row.id, row.action->id}, {})); });
       }),
       .drop = byPerson([post = post_](uint64_t link) { post(MenuPicks::drop(link)); }),
       .command = byPerson([post = post_](MenuCommand command) { post(commandPicked(command)); })},
      // At login the tray may come after the host.
      ServiceCommands::isThisProcess() ? secondsForTray : 0);
  host.faces.push_back([this](const Host& host) { show(host); });
  noteAudience(host);
}

void MenuBar::show(const Host& host) {
  const double now = Base::monotonicClock().now();
  showPill(host, now);
  MenuPage page = menuPage(host, now);
  if (shown_ == page) return;
  windows_.show(page);
  std::erase_if(toOwner_, [&](auto& each) {
    if (asks(page, each.first.first)) return false;
    each.second.request_stop();
    return true;
  });
  int64_t newest = 0;
  for (const MenuPage::Question& each : page.questions) newest = each.hasWindow ? newest : each.id;
  if (host.clients.empty() && std::exchange(asked_, newest) != newest && newest) windows_.ask();
  shown_ = std::move(page);
}

/// No longer than the question is open. Another press on the button begins anew, as the window may be out of sight.
void MenuBar::askOwner(MacOwner& owner, const MenuPage::Question& question, const PlimProtocol::PromptChoice& choice) {
  if (!shown_ || !asks(*shown_, question.id)) return;
  std::stop_source& asking = toOwner_[{question.id, choice.button}];
  asking.request_stop();
  asking = {};
  const std::string& title = question.buttons.at(static_cast<size_t>(choice.button));
  owner.ask(
      title + ": " + question.text, title, [=, post = post_] { post(MenuPicks::answer(choice)); }, [] {}, asking);
}

void MenuBar::showPill(const Host& host, double now) {
  const std::optional<double> agentAt = host.lastAgent ? std::optional(host.lastAgent->at) : std::nullopt;
  const PlimProtocol::HostOption* row = host.shownOptions.row("agentPill");
  const bool wanted = !row || row->value == "on";
  if (agentAt == agentAt_ && host.agentsStopped == stopped_ && wanted == wanted_) return;
  if (host.agentsStopped != stopped_) stoppedAt_ = host.agentsStopped ? std::optional(now) : std::nullopt;
  agentAt_ = agentAt;
  stopped_ = host.agentsStopped;
  wanted_ = wanted;
  // Some lockers let it lie above them, and it tells what agents do.
  const bool shows = wanted && !host.desktop.session->locked();
  windows_.showPill(shows ? pillLook(host, stoppedAt_, now) : std::nullopt);
  // The panel tells of it too.
  if (const double left = agentAtWork(host, now); left > 0) {
    rest_ = timer_.after(left, [post = post_] { post(agentRests()); });
  }
}

}  // namespace plim_host
