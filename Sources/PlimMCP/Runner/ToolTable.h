#pragma once

#include <optional>
#include <string_view>

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// Carries out one tool. What it throws becomes the answer as `failure` words it; an ArgumentError is "bad_arguments".
/// The texts of its answer pass the secret filter afterwards.
using ToolFunction = ToolResult (*)(CoreRunner& runner, const Call& call);

/// The function of a tool, by the name that the call was folded to; null for names that no tool has.
ToolFunction toolFunction(std::string_view name);

/// The action that a tool of that name stands for.
std::optional<PlimCore::ActionName> actionName(std::string_view tool);

}  // namespace PlimMCP
