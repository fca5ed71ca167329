#pragma once

#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimMCP {

/// The observe tool: an application as an outline, whole or as what changed. Remembers what it shows, so that element
/// ids of it can be acted on and a later call can ask for the changes since.
ToolResult outline(CoreRunner& runner, const JSON::Object& arguments);

/// What the arguments ask to read. `allWindows` counts when they do not tell. Throws ArgumentError.
Observer::OutlineWish outlineWish(const JSON::Object& arguments, bool allWindows);

}  // namespace PlimMCP
