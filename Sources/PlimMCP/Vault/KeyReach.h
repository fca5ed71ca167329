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

}  // namespace PlimMCP
