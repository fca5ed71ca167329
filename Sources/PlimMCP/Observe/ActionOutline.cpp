#include "PlimMCP/Observe/ActionOutline.h"

#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Observe/AnswerParts.h"
#include "PlimMCP/Observe/Outline.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimMCP {

using PlimCore::Action;

bool opens(const Action& action) {
  return action.as<Action::OpenApp>() || action.as<Action::FocusApp>() || action.as<Action::OpenURL>();
}

std::optional<std::string> opened(const CoreRunner& runner, const Action& action) {
  if (auto* open = action.as<Action::OpenApp>()) return open->bundleID;
  if (auto* focus = action.as<Action::FocusApp>()) return focus->bundleID;
  auto* open = action.as<Action::OpenURL>();
  if (!open || open->bundleID) return open ? open->bundleID : std::nullopt;
  return runner.observer ? runner.observer->workplace(action, std::nullopt) : std::nullopt;
}

namespace {

/// What the answer tells of the window and the element with the focus, as lines of an outline.
std::vector<std::string> toldBy(const JSON& after) {
  std::vector<std::string> lines;
  if (const auto window = after.textAt("window")) lines.push_back("AXWindow \"" + *window + "\"");
  if (const auto focused = after.textAt("focused")) lines.push_back(*focused);
  return lines;
}

/// An agent pays for each byte that it reads.
void shorten(JSON::Object& seen, const JSON& after) {
  if (after.textAt("bundle_id") == seen.textAt("bundle_id")) {
    seen.erase("app");
    seen.erase("bundle_id");
  }
  if (!seen.isTrue("truncated")) seen.erase("truncated");
  const auto changes = seen.textAt("changes");
  if (!changes) return;
  for (const char* key : {"since", "note"}) seen.erase(key);
  if (changes->empty()) seen.erase("snapshot");
}

}  // namespace

/// Without a word about it an outline comes where the agent will want one: after keys and menus only when it knows the
/// window.
bool ActionOutline::isWanted(const CoreRunner& runner) const {
  if (observe) return observe != Observe::nothing;
  const PlimCore::Actor* actor = PlimCore::Actor::current.get();
  const std::string agent = actor ? actor->identity().value_or("") : "";
  return element || opens || (toFrontmost && in && runner.seen.knows(agent, *in));
}

void ActionOutline::add(JSON::Object& answer, CoreRunner& runner) const {
  if (!runner.observer || !isWanted(runner)) return;
  JSON::Object arguments = {{"max_tokens", runner.policy.agentActionOutlineTokens}};
  if (app) arguments["app"] = *app;
  if (window) arguments["window"] = *window;
  const JSON after = answer.contains("after") ? answer["after"] : JSON();
  std::optional<AfterAction> compared;
  const bool isDelta = observe == Observe::changes;
  if (observe ? isDelta : !opens) {
    const auto id = element ? PlimCore::ElementID::parse(*element) : std::nullopt;
    compared = {.since = id ? std::optional(id->snapshot) : std::nullopt, .told = toldBy(after)};
  }
  try {
    JSON::Object seen = outline(runner, arguments, compared).members();
    shorten(seen, after);
    if (!isDelta) seen.erase("delta");
    if (isDelta && !seen.contains("changes") && !seen.contains("delta")) {
      seen["delta"] = "the whole outline: you have seen none of this window";
    }
    if (toFrontmost && !observe && seen.textAt("changes") == "") return;
    addMissing(answer, seen);
  } catch (const std::exception& error) {
    answer["observe_error"] = failure(error).structured;
  }
}

}  // namespace PlimMCP
