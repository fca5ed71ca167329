#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

/// An application that was opened a moment ago, and has nothing to show yet.
struct StillStarting : ToolFailure {
  explicit StillStarting(const std::string& app);
};

/// Throws StillStarting, and what the observer throws.
std::shared_ptr<const PlimCore::AXSnapshot> readOutline(CoreRunner& runner, const Observer::OutlineWish& wish);

/// What the answer to an action compares with: the newest outline that the agent saw of the window.
struct AfterAction {
  std::optional<std::string> since = {};  ///< the snapshot in its place, where the agent saw none
  std::vector<std::string> told = {};     ///< lines that the answer has already, which are no changes
};

/// The observe tool: an application as an outline, whole or as what changed. Remembers what it shows, so that element
/// ids of it can be acted on and a later call can ask for the changes since.
ToolResult outline(CoreRunner& runner, const JSON::Object& arguments, const std::optional<AfterAction>& after = {});

/// What the arguments ask to read. `allWindows` counts when they do not tell. Throws ArgumentError.
Observer::OutlineWish outlineWish(const JSON::Object& arguments, bool allWindows);

}  // namespace PlimMCP
