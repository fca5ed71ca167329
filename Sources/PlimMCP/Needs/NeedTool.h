#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// The report_need tool: files what is in an agent's way, lists such needs, or closes one with an answer.
ToolResult reportNeed(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
