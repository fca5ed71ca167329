#include "PlimHost/Actions/Opening.h"

#include <algorithm>
#include <filesystem>
#include <map>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/PageScripts.h"
#include "PlimHost/Windows/KeyboardWatch.h"
#include "PlimHost/Windows/ScreenOwner.h"

namespace plim_host {
namespace {

/// A new page, tab or window changes them.
using Titles = std::map<uint32_t, std::string>;

Titles titlesOf(Desktop::Windows& windows, pid_t pid) {
  Titles titles;
  for (const Desktop::Window& each : windows.windows(false)) {
    if (each.pid == pid && each.layer == 0) titles[each.number] = each.title.value_or("");
  }
  return titles;
}

/// A page that is on its way has a title of its own for a moment, and no address yet; on a busy machine the page before
/// it still has the keyboard then.
constexpr double rest = 0.5;
bool isOnItsWay(AXReader& reader, const Desktop::App& browser, const Titles& titles) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  const auto application = reader.application(browser);
  if (!application) return false;
  const auto [code, focused] = accessibility.focused(*application);
  const Desktop::Properties page = focused ? accessibility.read(*focused) : Desktop::Properties();
  if (code != Desktop::Code::ok || page.code != Desktop::Code::ok) return true;  // it is busy, or the page just going
  if (page.role != "AXWebArea") return false;
  auto names = [&](const auto& window) { return window.second.find(page.title) != std::string::npos; };
  return std::ranges::none_of(titles, names) || accessibility.pageAddress(*focused).value.empty();
}

}  // namespace

void openAddress(const SinkServices& services, const PlimCore::Action::OpenURL& address) {
  if (isScript(address.url)) throw ActionFailed("that address is a script, which agents do not run in a browser");
  FileDisk(services.policy).checkShown(address.url);
  const std::optional<std::string> file = PlimCore::FileShare::fileOf(address.url);
  if (file && !std::filesystem::exists(*file)) throw ActionFailed("there is no file " + *file + "; nothing was opened");
  AXReader& reader = services.reader;
  const KeyboardWatch& keyboard = services.keyboard;
  Desktop::Apps& apps = reader.services().apps;
  Desktop::Windows& windows = reader.services().windows;
  const std::optional<std::string> id = address.bundleID ? address.bundleID : apps.opener(address.url);
  if (id) ScreenOwner(windows, apps).refuseOurApp(*id);
  const std::optional<Desktop::App> running = id ? apps.withId(*id) : std::nullopt;
  const Titles before = running ? titlesOf(windows, *running->pid) : Titles();
  // As one more page of the window in which the person writes it would take what they write next.
  const bool apart = std::ranges::any_of(before, [&](const auto& each) { return keyboard.isPersons(each.first); });
  if (Desktop::Apps::Failure failure = apps.openAddress(address.url, address.bundleID, apart)) {
    throw PlimCore::AgentError(*failure);
  }
  if (!running) return;

  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + reader.policy().agentLaunchMax;
  Titles last = before;
  std::optional<double> changed;
  while (clock.now() < end && (!changed || clock.now() < *changed + rest || isOnItsWay(reader, *running, last))) {
    if (!Base::pause(clock, reader.policy().agentSettleStep)) return;
    Titles now = titlesOf(windows, *running->pid);
    if (now == last) continue;
    changed = clock.now();
    last = std::move(now);
  }
  const std::optional<Desktop::App> front = apps.front();
  const bool isInFront = front && front->pid == running->pid;
  if (!isInFront && !keyboard.hasTaken(*id)) apps.activate(*running->pid);
}

void openApp(const SinkServices& services, const std::string& bundleID) {
  ScreenOwner(services.windows, services.apps).refuseOurApp(bundleID);
  const std::optional<Desktop::App> running = services.apps.withId(bundleID);
  if (running && PlimCore::Actor::isAgentsCall()) services.keyboard.comesUp(*running);
  const Desktop::Apps::Failure failure = services.apps.open(bundleID);
  // Else it is there, behind the person's window.
  if (failure && !services.keyboard.hasTaken(bundleID)) throw ActionFailed(*failure);
}

std::optional<std::string> startedBy(Desktop::Apps& apps, const PlimCore::Action& action) {
  if (const auto* open = action.as<PlimCore::Action::OpenURL>()) {
    const std::optional<std::string> opener = open->bundleID ? open->bundleID : apps.opener(open->url);
    return opener ? apps.newCommand(*opener) : std::nullopt;
  }
  const auto* open = action.as<PlimCore::Action::OpenApp>();
  const auto* focus = action.as<PlimCore::Action::FocusApp>();
  if (!open && !focus) return std::nullopt;
  const std::string& app = open ? open->bundleID : focus->bundleID;
  return apps.withId(app) ? std::nullopt : apps.newCommand(app);  // one that runs is only brought up
}

}  // namespace plim_host
