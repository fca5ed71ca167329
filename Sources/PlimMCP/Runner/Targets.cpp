#include "PlimMCP/Runner/Targets.h"

#include <set>

#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::ElementID;
using PlimCore::Target;

void toScreen(Target& target, const CoreRunner& runner, const std::string& screenshot) {
  const Target::Point* point = target.point();
  if (!point) return;
  auto shown = runner.screenshots.display(point->x, point->y, screenshot);
  if (!shown) throw ToolFailure("stale_snapshot", runner.ids.gone(screenshot, "screenshot", "Take a new screenshot."));
  target = {Target::Point{shown->first, shown->second}};
}

}  // namespace

JSON::Object withApps(const CoreRunner& runner, JSON::Object arguments) {
  if (!runner.observer) return arguments;
  for (const char* key : {"app", "bundle_id"}) {
    const std::optional<std::string> app = arguments.textAt(key);
    if (!app || PlimCore::PlimBrowser::names(*app)) continue;
    if (auto id = runner.observer->applicationCalled(*app)) arguments[key] = *std::move(id);
  }
  auto settle = [&](JSON& holder, const char* key) {
    const JSON* inner = holder[key];
    if (!inner || !inner->object()) return;
    JSON::Object members = *holder.object();
    members[key] = withApps(runner, *inner->object());
    holder = std::move(members);
  };
  if (const JSON* steps = arguments.find("steps"); steps && steps->array()) {
    JSON::Array settled = *steps->array();
    for (JSON& step : settled) settle(step, "arguments");
    arguments["steps"] = std::move(settled);
  }
  if (const JSON* keep = arguments.find("keep")) {
    JSON settled = *keep;
    settle(settled, "check");
    arguments["keep"] = std::move(settled);
  }
  return arguments;
}

Action onDisplay(const CoreRunner& runner, DecodedAction decoded) {
  if (!decoded.screenshot) return std::move(decoded.action);
  auto put = [&](Target& target) { toScreen(target, runner, *decoded.screenshot); };
  if (auto* click = std::get_if<Action::Click>(&decoded.action.value)) put(click->at);
  if (auto* scroll = std::get_if<Action::Scroll>(&decoded.action.value)) put(scroll->at);
  if (auto* hover = std::get_if<Action::Hover>(&decoded.action.value)) put(hover->at);
  if (auto* drag = std::get_if<Action::Drag>(&decoded.action.value)) {
    put(drag->from);
    put(drag->to);
  }
  return std::move(decoded.action);
}

namespace {

/// Each end would have to be in front for the other one's sake, again and again.
void checkEnds(const CoreRunner& runner, const Action& action) {
  std::set<std::string> apps;
  for (const std::string& text : action.elementIDs()) {
    const std::optional<ElementID> id = ElementID::parse(text);
    const std::optional<std::string> its = id ? runner.seen.bundleID(id->snapshot) : std::nullopt;
    if (!its || PlimCore::PlimBrowser::names(*its)) return;
    apps.insert(*its);
  }
  if (apps.size() < 2) return;
  throw ArgumentError(
      "from and to are in two apps; with both in sight, take a screenshot and drag between two points "
      "of it, with app the one to drag from. Nothing was sent");
}

}  // namespace

void checkElementsApp(const CoreRunner& runner, const Action& action, const JSON::Object& arguments) {
  if (action.as<Action::Drag>()) checkEnds(runner, action);
  const JSON* given = arguments.find("app");
  if (!given || !given->string()) return;
  const std::string& app = *given->string();
  for (const std::string& text : action.elementIDs()) {
    std::optional<ElementID> id = ElementID::parse(text);
    std::optional<std::string> its = id ? runner.seen.bundleID(id->snapshot) : std::nullopt;
    bool fits = !its || *its == app || (app == PlimCore::PlimBrowser::bundleID && PlimCore::PlimBrowser::names(*its));
    if (fits) continue;
    throw ArgumentError("element " + text + " is in " + *its + ", not " + app + "; find or observe with app " + app +
                        " gives its elements. Nothing was sent");
  }
}

std::optional<std::string> elementsApp(const CoreRunner& runner, const Action& action) {
  for (const std::string& text : action.elementIDs()) {
    std::optional<ElementID> id = ElementID::parse(text);
    if (auto app = id ? runner.seen.bundleID(id->snapshot) : std::nullopt) return app;
  }
  return std::nullopt;
}

std::optional<std::string> workplace(const CoreRunner& runner, const Action& action,
                                     const std::optional<std::string>& said) {
  std::optional<std::string> read = elementsApp(runner, action);
  const std::optional<std::string>& likely = read ? read : said;
  const bool isSettled = read && !action.aimsAtPoint() && !action.as<Action::Drag>();
  if (isSettled || !runner.observer || PlimCore::surfaceOf(action, said) != PlimCore::AgentSurface::screen)
    return likely;
  std::optional<std::string> known = runner.observer->workplace(action, likely);
  return known ? known : likely;
}

std::string newTab(PlimCore::AgentDoor door) {
  const char* letter = door == PlimCore::AgentDoor::remote ? "r" : "m";
  return letter + std::to_string(PlimCore::IDRun::shared().next());
}

}  // namespace PlimMCP
