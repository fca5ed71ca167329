#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

/// What an agent gives to the person because only they can do it.
namespace PlimMCP {

/// The hand_over tool.
ToolResult handOver(CoreRunner& runner, const Call& call);

/// Kind "input": the person types a value on a card, and this machine puts it into the field. The agent never sees it.
ToolResult handOverInput(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
