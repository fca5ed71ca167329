#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// The shell_job tool: more of the output of a command that went on after its call, or its end.
ToolResult shellJob(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
