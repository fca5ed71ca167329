#pragma once

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimTrails {
struct TrailInto;
}

namespace PlimMCP {

/// Carries out the call of a tool that stands for an action, from its arguments through the session core to the answer.
/// Throws what `failure` words; nothing was done then, unless the words say so. `into`: a text goes only where it is as
/// that says. `goesOn`: an element counts only in the window to which the agent's last step there led.
ToolResult act(CoreRunner& runner, const Call& call, PlimCore::ActionName name,
               const PlimTrails::TrailInto* into = nullptr, bool goesOn = false);

}  // namespace PlimMCP
