#pragma once

#include <optional>

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"

/// Agents' changes of the vault: what they may not do, and what they are told of what was done.
namespace PlimMCP {

/// Throws ToolFailure, before the person is asked, for a change of items that the caller may not use, and for a new
/// value in the place of a kept one unless `replace` is set. The runner has a vault.
void checkVaultChange(const CoreRunner& runner, const Caller& caller, const PlimCore::Action& action, bool replace);

/// What the agent does next with what was kept, made or moved; missing for any other action. For a made password it
/// allows the typing into the two fields that ask for a new one.
std::optional<ToolResult> vaultOutcome(const CoreRunner& runner, const Caller& caller, const PlimCore::Action& done);

}  // namespace PlimMCP
