#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// The tools that only look: status, list_apps, read_clipboard, read_menu, screenshot, observe and find.
ToolResult observe(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
