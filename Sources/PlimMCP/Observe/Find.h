#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// The find tool: elements by their text and role, awaited when asked, and text in the picture of a window where the
/// outline has none. Throws what `failure` words, and needs the runner's observer.
ToolResult find(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
