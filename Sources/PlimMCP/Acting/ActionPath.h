#pragma once

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimTrails {
struct TrailInto;
}

namespace PlimMCP {

/// Carries out the call of a tool that stands for an action, from its arguments through the session core to the answer.
/// Throws what `failure` words; nothing was done then, unless the words say so. `into`: a text goes only where it is as
/// that says.
ToolResult act(CoreRunner& runner, const Call& call, PlimCore::ActionName name,
               const PlimTrails::TrailInto* into = nullptr);

}  // namespace PlimMCP
