#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// Whether it is a tool that only looks at the desktop.
bool looks(std::string_view tool);

/// Runs one of these.
ToolResult observe(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
