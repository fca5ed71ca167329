#pragma once

#include <optional>

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"

/// The list of vault items that an agent key has for itself, beside the collections that the person opened to it.
namespace PlimMCP {

/// Leaves in `take_secrets` and `give_back_secrets` only the names that change the caller's list. The answer when there
/// are none. Throws ToolFailure. The runner has a vault.
std::optional<ToolResult> narrowToChanges(const CoreRunner& runner, const Caller& caller, PlimCore::Action& action);

/// Lets the caller's list follow an action that was carried out: what an agent keeps becomes its key's. Gives the
/// answer to the agent in place of `result`, which is that of any other action.
ToolResult followedByKey(const CoreRunner& runner, const Caller& caller, const PlimCore::Action& done,
                         ToolResult result);

}  // namespace PlimMCP
