#pragma once

#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Admission/ActionCheck.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimCore {
struct StillOpen;
}

/// What an action changed, for the agent that asked for it.
namespace PlimMCP {

/// An action that was carried out, with what was seen before it.
struct DoneAction {
  const PlimCore::Action& action;
  std::optional<std::string> app = {};  ///< in which it was, as far as it is known
  std::optional<PlimCore::Glance> before = {};
  std::optional<std::string> replaced = {};  ///< the value in whose place a new one was set
  PlimCore::StepResult result = {};
};

/// The answer to it.
ToolResult outcome(CoreRunner& runner, const Call& call, const DoneAction& done);
/// The answer where an application was asked to close and stays, with the window in which it asks something.
ToolResult outcome(CoreRunner& runner, const Call& call, const PlimCore::StillOpen& stays);

/// What to say where a program made something else of a typed text, or brought up no dialog. That is no error, but
/// steps which were planned to follow may rest on it.
std::optional<std::string> otherThanPlanned(const ToolResult& result);

/// The element that a value is to be set on: its present value, and its application as far as it is known.
struct ValueNow {
  std::optional<std::string> value;
  std::optional<std::string> app;
  bool answered = true;  ///< false when the application did not tell the value in time
};
/// `element` is an id or "focused".
ValueNow valueNow(CoreRunner& runner, const std::string& element);
/// The same in the agent browser; `app` is the tab, for "focused". Choices and ticks are no values that can be lost.
ValueNow valueInPage(const CoreRunner& runner, const std::string& element, const std::optional<std::string>& app);
/// Throws ToolFailure "would_replace" when a new value would wipe out a long one, or one of several lines, and
/// "uncertain" when nobody can tell.
void guardValue(const CoreRunner& runner, const ValueNow& now, const std::optional<std::string>& app);

/// How an action reached the desktop: "element", "pointer", "keyboard" …
std::string_view wayOf(const PlimCore::Action& action);

}  // namespace PlimMCP
