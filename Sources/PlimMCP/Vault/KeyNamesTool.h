#pragma once

#include <optional>

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"

/// An agent switches whether another agent's key sees every kept name.
namespace PlimMCP {

/// Finds the one key that is meant and names it in the action. The answer when its switch stands so already. Throws
/// ToolFailure when this is not to be done.
std::optional<ToolResult> findKey(CoreRunner& runner, const Caller& caller, PlimCore::Action::SetKeyNames& wanted);

/// Makes the change that the person approved.
ToolResult switchKeyNames(CoreRunner& runner, const PlimCore::Action::SetKeyNames& approved);

}  // namespace PlimMCP
