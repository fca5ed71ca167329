#include "PlimHost/Observer/Workplace.h"

#include <algorithm>

#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Windows/ScreenOwner.h"

namespace plim_host {
namespace {

using PlimCore::Action;
using App = std::optional<std::string>;

/// Where no window is, the desktop itself takes clicks: its icons are no application's.
const std::string desktop = "the desktop";

App ofPid(pid_t pid, Desktop::Apps& apps) {
  if (pid <= 0) return std::nullopt;
  std::optional<Desktop::App> app = apps.ofPid(pid);
  return app ? app->id : "pid " + std::to_string(pid);
}

}  // namespace

App workplace(const Action& action, const App& said, AXReader& reader, Desktop::Windows& windows, Desktop::Apps& apps) {
  auto inFront = [&] {
    std::optional<Desktop::App> front = apps.front();
    return front ? App(front->id) : std::nullopt;
  };
  auto ofElement = [&](const std::string& id) {
    return id == PlimCore::ElementID::focused ? inFront() : reader.appOf(id);
  };
  if (auto* window = action.as<Action::Window>()) {
    std::optional<Desktop::Window> its = windows.window(window->id);
    return its ? ofPid(its->pid, apps) : std::nullopt;
  }
  if (auto* open = action.as<Action::OpenApp>()) return open->bundleID;
  if (auto* focus = action.as<Action::FocusApp>()) return focus->bundleID;
  if (auto* open = action.as<Action::OpenURL>()) return open->bundleID ? open->bundleID : apps.opener(open->url);
  if (auto* set = action.as<Action::SetValue>()) return ofElement(set->element);

  std::vector<std::string> places;
  for (const PlimCore::Target* target : action.targets()) {
    App place;
    if (const PlimCore::Target::Point* point = target->point()) {
      std::optional<ScreenOwner::Owner> owner = ScreenOwner(windows, apps).at({point->x, point->y});
      place = owner ? ofPid(owner->pid, apps) : desktop;
    } else {
      place = ofElement(target->element()->id);
    }
    if (!place) return std::nullopt;
    places.push_back(*place);
  }
  if (places.empty()) return std::nullopt;
  auto other = std::ranges::find_if(places, [&](const std::string& each) { return each != said; });
  return other == places.end() ? places.front() : *other;
}

}  // namespace plim_host
