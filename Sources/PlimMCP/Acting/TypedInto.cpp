#include "PlimMCP/Acting/TypedInto.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Threads/Within.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Outline/Roles.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::FieldFocus;
using PlimTrails::TrailSecret;

bool holdsPasswordField(const PlimCore::AXNode& node) {
  return PlimCore::traitsOf(node.role).secret || std::ranges::any_of(node.children, holdsPasswordField);
}

/// Also when nobody can tell.
bool showsPasswordField(CoreRunner& runner, const std::string& app) {
  try {
    const PlimCore::AXSnapshot snapshot = runner.observer->outline({.app = app});
    runner.observer->forget(snapshot.id);
    return holdsPasswordField(snapshot.root);
  } catch (const std::exception&) {
    return true;
  }
}

/// How much of a text may go into another field than one that shows it. Keys behind a Tab or Return may.
TrailSecret mayHide(std::string_view text, const std::optional<PlimCore::FocusedInput>& input, bool isTyped,
                    bool isInPage) {
  using PlimTrails::TrailParams::tells;
  // Of a page "other" is also said where a frame does not tell.
  const bool isTold = input && input->kind != FieldFocus::password && !(isInPage && input->kind == FieldFocus::other);
  if (!isTold) return tells(text) ? TrailSecret::all : TrailSecret::none;
  if (!isTyped) return TrailSecret::none;
  const bool breaksLines = !isInPage && !input->held;  // in a text of many lines
  const size_t end = std::min(text.find_first_of(breaksLines ? "\t" : "\t\n"), text.size());
  return tells(text.substr(end)) ? TrailSecret::behindTab : TrailSecret::none;
}

}  // namespace

std::optional<TypedInto> lookWhere(CoreRunner& runner, const Action& action, const std::optional<std::string>& app) {
  const auto* type = action.as<Action::Type>();
  const auto* set = action.as<Action::SetValue>();
  if (!type && !(set && set->element == PlimCore::ElementID::focused)) return std::nullopt;
  if (!runner.trails || !runner.observer || !app) return std::nullopt;
  TypedInto typed;
  std::optional<PlimCore::FocusedInput> input;
  try {
    input = runner.observer->focusedInput(*app);
    if (type) typed.into.empty = runner.observer->isEmptyText(*app);
  } catch (const std::exception&) {
    // A page that is held up tells nothing; the action itself says why.
  }
  if (input) typed.into.field = input->kind;
  if (input && input->held > 0 && typed.into.empty == false) typed.into.held = input->held;
  typed.secret = mayHide(type ? type->text : set->value, input, type, PlimCore::PlimBrowser::names(*app));
  const bool isPassword = input && input->kind == FieldFocus::password;
  typed.isNearPassword = isPassword || (typed.secret != TrailSecret::none && showsPasswordField(runner, *app));
  return typed;
}

TrailSecret secretIn(CoreRunner& runner, const TypedInto& typed, const std::optional<std::string>& app) {
  if (typed.secret == TrailSecret::none || typed.isNearPassword) return typed.secret;
  return !app || showsPasswordField(runner, *app) ? typed.secret : TrailSecret::none;
}

void waitForText(CoreRunner& runner, const std::string& app, const PlimTrails::TrailInto& into) {
  if (!runner.observer || (into.empty != true && !into.held)) return;
  if (into.empty != true) {
    auto holds = [&] {
      const auto input = runner.observer->focusedInput(app);
      return input && input->held == into.held;
    };
    if (Base::within(runner.policy.trailFindWait, runner.policy.trailReadStep, holds)) return;
    throw ToolFailure("not_empty",
                      "the field holds another text than the one that this was typed behind when the trail was kept. "
                      "Nothing was typed: set its whole value with set_value");
  }
  const bool isEmpty = Base::within(runner.policy.trailFindWait, runner.policy.trailReadStep,
                                    [&] { return runner.observer->isEmptyText(app) == true; });
  if (isEmpty) return;
  const std::optional<PlimCore::Glance> now = runner.observer->quickGlance(std::nullopt);
  const std::optional<std::string> window = now && now->focus.bundleID == app ? now->focus.window : std::nullopt;
  throw ToolFailure("not_empty",
                    fmt::format("{} is not known to be empty, as the text was that this was typed into when the trail "
                                "was kept. Nothing was typed: open an empty one first, then run the trail again",
                                window ? "the text in the window \"" + *window + "\"" : "the text in " + app));
}

}  // namespace PlimMCP
