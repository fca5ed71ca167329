#pragma once

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// Carries out the call of a tool that stands for an action, from its arguments through the session core to the answer.
/// Throws what `failure` words; nothing was done then, unless the words say so. `intoEmpty`: a text goes into an empty
/// document or field alone.
ToolResult act(CoreRunner& runner, const Call& call, PlimCore::ActionName name, bool intoEmpty = false);

}  // namespace PlimMCP
