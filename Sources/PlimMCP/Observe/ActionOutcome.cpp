#include "PlimMCP/Observe/ActionOutcome.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Observe/Observer.h"

namespace PlimMCP {

using PlimCore::Action;
using PlimCore::ActionName;

ToolResult outcome(CoreRunner&, const Call& call, const DoneAction& done) {
  const JSON* app = call.arguments.find("app");
  bool inBrowser =
      PlimCore::surfaceOf(done.action, app && app->string() ? std::optional(*app->string()) : std::nullopt) ==
      PlimCore::AgentSurface::browser;
  return {.structured = {{"ok", true}, {"via", inBrowser ? "cdp" : wayOf(done.action)}}};
}

ValueNow valueNow(CoreRunner& runner, const std::string& element) {
  if (!runner.observer) return {};
  bool focused = element == PlimCore::ElementID::focused;
  std::optional<PlimCore::Glance> glance = runner.observer->glance(focused ? std::nullopt : std::optional(element));
  if (!glance) return {};
  const std::optional<PlimCore::AXNode>& node = focused ? glance->focus.element : glance->target;
  return {node ? node->value : std::nullopt, focused ? glance->focus.bundleID : std::nullopt};
}

void guardValue(const CoreRunner& runner, const std::optional<std::string>& now) {
  if (!now) return;
  int64_t length = static_cast<int64_t>(Base::characters(*now));
  if (length <= runner.policy.agentReplaceGuardChars && Base::lines(*now).size() <= 1) return;
  std::string shown = PlimCore::AXOutline::cut(*now, 60, PlimCore::TextSource::result, runner.filter);
  throw ToolFailure("would_replace",
                    fmt::format("the element holds {} characters (\"{}\"), and set_value replaces all of it. Pass "
                                "replace: true if you mean to, or click into it and type to add. Nothing was changed",
                                length, shown));
}

std::string_view wayOf(const Action& action) {
  switch (action.name()) {
    case ActionName::click:
    case ActionName::scroll:
    case ActionName::hover:
    case ActionName::drag:
      return action.elementIDs().empty() ? "pointer" : "element";
    case ActionName::type:
    case ActionName::key:
    case ActionName::desktop:
      return "keyboard";
    case ActionName::openApp:
    case ActionName::openUrl:
    case ActionName::focusApp:
    case ActionName::quitApp:
      return "app";
    case ActionName::menu:
    case ActionName::window:
    case ActionName::setValue:
    case ActionName::answerPrompt:
      return "ax";
    case ActionName::setClipboard:
    case ActionName::shell:
      return "system";
    case ActionName::pullFile:
    case ActionName::pushFile:
    case ActionName::attachFile:
      return "file";
    default:
      return "vault";
  }
}

}  // namespace PlimMCP
