#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// What the last check of the vault found on the items that the caller may use.
ToolResult vaultHealth(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
