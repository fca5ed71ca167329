#pragma once

#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/SignIn/FocusedInput.h"
#include "PlimMCP/Runner/CoreRunner.h"

/// What is looked at when an agent types values that it does not see.
namespace PlimMCP {

/// A login's password about to be typed.
struct PasswordFill {
  std::string name;                             ///< of the login
  std::optional<PlimCore::FocusedInput> focus;  ///< before any key was pressed; missing when nobody can tell
};

/// Sees to it that a login's password goes into a field that takes one, in place of what the field held. Missing for an
/// action that types none. Throws ToolFailure when it must not be typed.
std::optional<PasswordFill> checkPassword(CoreRunner& runner, const Caller& caller, const PlimCore::Action& action,
                                          const std::optional<std::string>& app);

/// Whether an element is known to be no password field.
bool showsItsText(const CoreRunner& runner, const std::string& element, const std::optional<std::string>& app);

/// Tells the agent which hidden values a carried-out action put in, and into what kind of field a password went.
ToolResult notingParts(const CoreRunner& runner, const PlimCore::Action& done, const std::optional<PasswordFill>& fill,
                       ToolResult result);

}  // namespace PlimMCP
