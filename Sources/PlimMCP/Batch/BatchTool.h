#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// The batch tool: several actions in one call, up to the first that fails. Nothing runs when one of them is no action.
ToolResult batch(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
