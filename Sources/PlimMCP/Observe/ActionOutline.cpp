#include "PlimMCP/Observe/ActionOutline.h"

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

std::optional<JSON::Object> ActionOutline::arguments(const PlimCore::ToolPolicy& policy) const {
  const auto id = element ? PlimCore::ElementID::parse(*element) : std::nullopt;
  const bool delta = observe && observe->string() && *observe->string() == "delta";
  const bool whole = observe && observe->boolean() == true;
  const bool usual = !observe && (id || opens);
  if (!delta && !whole && !usual) return std::nullopt;

  JSON::Object arguments = {{"max_tokens", policy.agentActionOutlineTokens}};
  if (id && !whole) arguments["since"] = id->snapshot;
  if (app) arguments["app"] = *app;
  return arguments;
}

void ActionOutline::add(JSON::Object& answer, CoreRunner& runner) const {
  if (!runner.observer) return;
  std::optional<JSON::Object> wanted = arguments(runner.policy);
  if (!wanted) return;
  try {
    addMissing(answer, outline(runner, *wanted).structured);
  } catch (const std::exception& error) {
    answer["observe_error"] = failure(error).structured;
  }
}

}  // namespace PlimMCP
