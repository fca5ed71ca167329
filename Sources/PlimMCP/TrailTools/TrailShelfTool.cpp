#include <fmt/format.h>

#include <algorithm>

#include "Base/JSON/Record.h"
#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Acting/TrailDoor.h"
#include "PlimMCP/Acting/TrailNotes.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Tools/ToolArguments.h"
#include "PlimMCP/TrailTools/TrailTools.h"

namespace PlimMCP {

using PlimTrails::Trail;
using PlimTrails::TrailPolicy;
using PlimTrails::TrailStep;

TrailDoor& trailsOf(const CoreRunner& runner) {
  if (!runner.trails) throw ToolFailure("failed", "this computer keeps no trails");
  return *runner.trails;
}

namespace {

JSON::Array said(const std::vector<TrailStep>& steps) {
  JSON::Array lines;
  for (const TrailStep& each : steps) lines.push_back(each.said());
  return lines;
}

// Listing.

JSON inShort(const Trail& trail, const TrailPolicy& policy) {
  JSON::Object json = {{"name", trail.name}, {"about", trail.about}, {"steps", trail.steps.size()}};
  if (!trail.params.empty()) json["params"] = Base::toJSON(trail.params);
  if (trail.stale(policy)) json["stale"] = true;
  return json;
}

ToolResult listAll(const CoreRunner& runner) {
  TrailDoor& door = trailsOf(runner);
  const PlimTrails::TrailShelf::Listing listing = door.shelf.all();
  const TrailPolicy policy = TrailPolicy::of(runner.policy);
  JSON::Array trails;
  for (const Trail& each : listing.trails) {
    if (static_cast<int64_t>(trails.size()) >= runner.policy.trailsShown) break;
    trails.push_back(inShort(each, policy));
  }
  JSON::Object answer = {
      {"trails", std::move(trails)},
      {"note", listing.trails.empty()
                   ? "none kept yet; after screen work whose result shows, trails with keep keeps your last steps"
                   : "trails with name and run true runs one; a stale one stopped often: do the work yourself and keep "
                     "it again"}};
  if (!door.runs()) answer["off"] = trailsAreOff;
  if (!listing.unreadable.empty()) answer["unreadable"] = Base::toJSON(listing.unreadable);
  return {.structured = std::move(answer)};
}

std::string said(const PlimTrails::TrailCheck& check) {
  std::vector<std::string> parts;
  if (check.role) parts.push_back(*check.role);
  if (check.text) parts.push_back("\"" + *check.text + "\"");
  return Base::joined(parts, " ") + " in " + check.app;
}

/// The trail of that name; missing when there is none.
std::optional<Trail> keptAs(const std::string& name, const TrailDoor& door) {
  try {
    return door.shelf.trail(name);
  } catch (const std::exception& error) {
    throw ToolFailure("failed", fmt::format("trail {} could not be read: {}; do the work yourself and keep it again, "
                                            "with replace: true",
                                            name, error.what()));
  }
}

ToolResult showTrail(const CoreRunner& runner, const std::string& name) {
  const std::optional<Trail> trail = Trail::validName(name) ? keptAs(name, trailsOf(runner)) : std::nullopt;
  if (!trail) throw ToolFailure("not_found", "no trail " + name + "; trails without name lists them");
  JSON::Object answer = {{"name", name},
                         {"about", trail->about},
                         {"params", Base::toJSON(trail->params)},
                         {"starts_in", trail->start.app},
                         {"steps", said(trail->steps)},
                         {"check", said(trail->check)},
                         {"stale", trail->stale(TrailPolicy::of(runner.policy))}};
  if (trail->runs.lastOutcome) answer["last_run"] = *trail->runs.lastOutcome;
  return {.structured = std::move(answer)};
}

// Keeping.

struct Keep {
  PlimTrails::TrailRecorder::Wish wish;
  int64_t steps = 0;      ///< how many of the last actions
  std::string shownIn;    ///< the application of the check, as the agent names it
  bool replaces = false;  ///< a trail of that name
};

PlimTrails::TrailCheck checkOf(const JSON::Object& keep) {
  const JSON* check = keep.find("check");
  if (!check || !check->object()) {
    throw ArgumentError("check is {app, text, role}: what shows when the work is done");
  }
  PlimTrails::TrailCheck result;
  result.app = ToolArguments::string("app", *check->object());
  result.text = ToolArguments::optionalString("text", *check->object());
  result.role = ToolArguments::optionalString("role", *check->object());
  result.exact = check->object()->isTrue("exact");
  return result;
}

Keep read(const JSON& argument, const PlimCore::ToolPolicy& policy) {
  if (!argument.object()) throw ArgumentError("keep is {name, about, steps, check}");
  const JSON::Object& keep = *argument.object();
  Keep result;
  result.wish.name = ToolArguments::string("name", keep);
  result.wish.about = ToolArguments::string("about", keep);
  result.steps = ToolArguments::integer("steps", keep).value_or(0);
  if (result.steps < 1 || result.steps > policy.trailMaxSteps) {
    throw ArgumentError(
        fmt::format("steps is how many of your last actions make the trail, 1 to {}", policy.trailMaxSteps));
  }
  result.wish.check = checkOf(keep);
  result.shownIn = result.wish.check.app;
  if (!TrailApps::lasts(result.shownIn)) throw ArgumentError("check: " + std::string(TrailApps::nameless));
  result.wish.check.app = TrailApps::plain(result.shownIn);
  result.wish.params = trailParams(keep, "params maps a name to the text you used this time");
  result.replaces = keep.isTrue("replace");
  return result;
}

/// The screen that is to show the result. Throws what keeps it from being read.
std::optional<PlimTrails::TrailNode> screenOf(const CoreRunner& runner, const std::string& app) {
  if (!runner.observer) return std::nullopt;
  const PlimCore::AXSnapshot snapshot = runner.observer->outline({.app = app});
  runner.observer->forget(snapshot.id);
  return shownTree(snapshot, runner.filter);
}

/// Refuses what would not run again, or would keep a secret in the clear.
void checkLasts(const Trail& trail, const CoreRunner& runner) {
  const std::string browser(PlimCore::PlimBrowser::bundleID);
  const bool inBrowser = trail.start.app == browser ||
                         std::ranges::any_of(trail.steps, [&](const TrailStep& step) { return step.app == browser; });
  if (inBrowser && (trail.steps.empty() || trail.steps.front().tool != "open_url")) {
    throw ToolFailure("cannot_keep", "a trail in the plim browser starts with its open_url: keep from that step");
  }
  for (const std::string& text : trail.texts()) {
    if (runner.filter.hide(text, PlimCore::TextSource::result) == text) continue;
    throw ToolFailure("cannot_keep",
                      "the steps hold a value plim hides (a key, a kept value); make it a param or {{vault:name}}");
  }
}

ToolResult keepTrail(const CoreRunner& runner, const Call& call, const JSON& argument) {
  TrailDoor& door = trailsOf(runner);
  Keep keep = read(argument, runner.policy);
  std::optional<PlimTrails::TrailRecorder> recorder = door.book.of(call.caller.identity);
  if (!recorder || recorder->deeds().empty()) throw ToolFailure("not_found", "no actions of yours to keep yet");
  keep.wish.from = recorder->deeds().back().number - keep.steps + 1;

  auto kept = recorder->keep(keep.wish, screenOf(runner, keep.shownIn), {runner.wall.since1970()});
  if (auto* refusal = std::get_if<PlimTrails::TrailRefusal>(&kept)) {
    throw ToolFailure(refusal->code, refusal->message);
  }
  const Trail& trail = std::get<Trail>(kept);
  checkLasts(trail, runner);
  const PlimTrails::TrailShelf::Hold held = door.shelf.hold();
  if (!keep.replaces && keptAs(trail.name, door)) {
    throw ToolFailure("exists", "a trail " + trail.name + " is kept already; replace: true keeps this one instead");
  }
  door.shelf.put(trail);

  JSON::Object answer = {{"kept", trail.name}, {"steps", said(trail.steps)}, {"params", Base::toJSON(trail.params)}};
  if (!door.runs()) answer["off"] = trailsAreOff;
  return {.structured = std::move(answer)};
}

}  // namespace

PlimTrails::TrailParameters trailParams(const JSON::Object& arguments, const char* refusal) {
  PlimTrails::TrailParameters params;
  const JSON* given = arguments.find("params");
  if (!given || !given->object()) return params;
  for (const auto& [name, text] : *given->object()) {
    if (!text.string()) throw ArgumentError(refusal);
    params.emplace(name, *text.string());
  }
  return params;
}

ToolResult listTrails(CoreRunner& runner, const Call& call) {
  ToolArguments::boolean("run", call.arguments, false);  // true was another tool's; this refuses all else
  trailsOf(runner);
  if (const JSON* keep = call.arguments.find("keep")) return keepTrail(runner, call, *keep);
  std::optional<std::string> name = ToolArguments::optionalString("name", call.arguments);
  return name ? showTrail(runner, *name) : listAll(runner);
}

}  // namespace PlimMCP
