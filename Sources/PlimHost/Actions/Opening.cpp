#include "PlimHost/Actions/Opening.h"

#include <map>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Reader/AXReader.h"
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

/// A page that is on its way has a title of its own for a moment, and no address yet.
constexpr double rest = 0.5;
bool isOnItsWay(AXReader& reader, const Desktop::App& browser) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  const auto application = reader.application(browser);
  const auto focused = application ? accessibility.focused(*application).value : std::nullopt;
  return focused && accessibility.read(*focused).role == "AXWebArea" &&
         accessibility.pageAddress(*focused).value.empty();
}

}  // namespace

void openAddress(AXReader& reader, const PlimCore::Action::OpenURL& address) {
  Desktop::Apps& apps = reader.services().apps;
  Desktop::Windows& windows = reader.services().windows;
  const std::optional<std::string> id = address.bundleID ? address.bundleID : apps.opener(address.url);
  if (id) ScreenOwner(windows, apps).refuseOurApp(*id);
  const std::optional<Desktop::App> running = id ? apps.withId(*id) : std::nullopt;
  const Titles before = running ? titlesOf(windows, *running->pid) : Titles();
  if (Desktop::Apps::Failure failure = apps.openAddress(address.url, address.bundleID)) {
    throw PlimCore::AgentError(*failure);
  }
  if (!running) return;

  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + reader.policy().agentLaunchMax;
  Titles last = before;
  std::optional<double> changed;
  while (clock.now() < end && (!changed || clock.now() < *changed + rest || isOnItsWay(reader, *running))) {
    if (!Base::pause(clock, reader.policy().agentSettleStep)) return;
    Titles now = titlesOf(windows, *running->pid);
    if (now == last) continue;
    changed = clock.now();
    last = std::move(now);
  }
  const std::optional<Desktop::App> front = apps.front();
  if (!front || front->pid != running->pid) apps.activate(*running->pid);
}

}  // namespace plim_host
