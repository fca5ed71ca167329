#include "PlimHost/Actions/Closing.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/StillOpen.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "PlimHost/Windows/WindowControl.h"
#include "System/Processes/Programs.h"

namespace plim_host {
namespace {

using Desktop::Window;
using PlimCore::StillOpen;

std::string nameOf(const Window& window) {
  const std::string title = window.title.value_or("");
  return title.empty() ? fmt::format("window {}", window.number)
                       : fmt::format("window \"{}\" ({})", title, window.number);
}

[[noreturn]] void asks(const std::string& what, const std::string& app, const Window& question) {
  throw StillOpen(fmt::format("{} is still open: it asks something first, in its {}. Answer there; it need not be "
                              "asked to close again",
                              what, nameOf(question)),
                  app, question.number);
}

/// What shows of an application that is to end.
struct Rest {
  std::optional<Window> front, question;  ///< the question holds up the others
};

Rest restOf(Desktop::Apps& apps, Desktop::Windows& windows, const Desktop::App& app) {
  const std::vector<uint32_t> its = apps.windowsOf(app);
  const std::vector<Window> all = windows.windows(false);
  Rest rest;
  for (const uint32_t number : its) {
    if (!rest.question) rest.question = WindowControl::dialogOver(all, number);
  }
  const auto front =
      std::ranges::find_if(all, [&](const Window& each) { return std::ranges::count(its, each.number); });
  if (front != all.end()) rest.front = *front;
  return rest;
}

}  // namespace

void awaitEnd(Desktop::Apps& apps, Desktop::Windows& windows, const Desktop::App& app, const PlimCore::Policy& policy) {
  std::optional<Desktop::App> other;  // of the same name, in a process of its own
  Rest rest;
  const auto isSettled = [&] {
    const std::vector<Desktop::App> running = apps.running();
    const auto isIts = [&](const Desktop::App& each) { return each.id == app.id && each.pid == app.pid; };
    const bool shows = std::ranges::any_of(running, isIts);
    const auto next = std::ranges::find(running, app.id, &Desktop::App::id);
    other = shows || next == running.end() ? std::nullopt : std::optional(*next);
    rest = shows ? restOf(apps, windows, app) : Rest();
    return !shows || rest.question;
  };
  const bool isOver = Base::within(policy.agentLaunchMax, policy.agentSettleStep, isSettled);
  if (rest.question) asks(app.id, app.id, *rest.question);
  if (!isOver) {
    throw StillOpen(fmt::format("{} is still open{}. It may ask something there, or take its time: look before you "
                                "ask it to quit again",
                                app.id, rest.front ? ", with its " + nameOf(*rest.front) : ""),
                    app.id, rest.front ? std::optional(rest.front->number) : std::nullopt);
  }
  if (other) {
    const std::optional<Window> front = restOf(apps, windows, *other).front;
    throw StillOpen(fmt::format("one program of {} has ended, and another goes on{}. It was not asked to end: quit_app "
                                "asks that one next",
                                app.id, front ? " with its " + nameOf(*front) : ""),
                    app.id, front ? std::optional(front->number) : std::nullopt);
  }
  const auto hasEnded = [&] { return System::programOf(*app.pid).empty(); };
  if (!Base::within(policy.agentLaunchMax, policy.agentSettleStep, hasEnded)) {
    PlimCore::StepResult::note(&PlimCore::StepResult::stays);
  }
}

void closeWindow(Desktop::Apps& apps, Desktop::Windows& windows, uint32_t number) {
  // What a window waits for is a dialog that holds it up, or one that has just come up.
  const auto checkQuestion = [&](bool hasNewDialog) {
    const std::vector<Window> all = windows.windows(false);
    const auto window = std::ranges::find(all, number, &Window::number);
    if (window == all.end()) return;
    std::optional<Window> question = WindowControl::dialogOver(all, number);
    const auto dialog = std::ranges::find(all, number, &Window::belongsTo);
    if (!question && hasNewDialog && dialog != all.end()) question = *dialog;
    if (question) asks("the " + nameOf(*window), apps.ofPid(window->pid).value_or(Desktop::App()).id, *question);
  };
  try {
    WindowControl::perform(windows, {PlimCore::WindowCommand::Close()}, number);
  } catch (const WindowControl::Failure&) {
    checkQuestion(false);
    throw;
  }
  checkQuestion(true);
}

void quitApp(const SinkServices& services, const std::string& bundleID) {
  std::optional<Desktop::App> app = services.apps.withId(bundleID);
  if (!app || !app->pid) throw ActionFailed("app " + bundleID + " is not running");
  refuseOurs(*app->pid);
  if (const Desktop::Apps::Failure failure = services.apps.askToQuit(*app)) throw ActionFailed(*failure);
  if (PlimCore::Actor::isAgentsCall()) awaitEnd(services.apps, services.windows, *app, services.policy);
}

}  // namespace plim_host
