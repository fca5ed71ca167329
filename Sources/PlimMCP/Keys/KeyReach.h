#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// Throws ToolFailure "not_in_your_list" when the arguments refer to vault items that the caller's key may not use.
void checkReach(const CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
