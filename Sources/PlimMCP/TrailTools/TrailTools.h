#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

/// Screen work that an agent did once, kept to be done again.
namespace PlimMCP {

/// The trails tool: lists them, shows one, or keeps the caller's last actions as one.
ToolResult listTrails(CoreRunner& runner, const Call& call);
/// The trails tool when it runs one.
ToolResult runTrail(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
