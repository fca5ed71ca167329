#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimCore {
struct KeptSecret;
}

namespace PlimMCP {

/// Whether the caller may use the vault item: agents may at this door, and its key reaches the item.
bool mayUse(const PlimCore::KeptSecret& kept, const CoreRunner& runner, const Caller& caller);

/// Throws ToolFailure "not_in_your_list" when the arguments refer to vault items that the caller's key may not use.
void checkReach(const CoreRunner& runner, const Call& call);

/// The caller as the one who takes the action. It holds only while its key reaches the vault items that the action
/// names: the person may take one off the key while the call waits.
PlimCore::Actor actorOf(const CoreRunner& runner, const Caller& caller, const PlimCore::Action& action);

}  // namespace PlimMCP
