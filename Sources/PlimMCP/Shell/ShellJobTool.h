#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimCore {
struct ShellOutput;
}

namespace PlimMCP {

/// What a shell command answered; `stopped` when this call ended it.
ToolResult shellResult(const PlimCore::ShellOutput& output, bool stopped);

/// The shell_job tool: more of the output of a command that went on after its call, or its end.
ToolResult shellJob(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
