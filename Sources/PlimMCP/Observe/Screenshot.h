#pragma once

#include <optional>
#include <string>

#include "PlimCore/Outline/AXNode.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/Runner/Shot.h"

/// Pictures of the desktop for agents. All of these throw what `failure` words, and need the runner's observer.
namespace PlimMCP {

struct ShotWish {
  ShotSource source = {};
  std::optional<PlimCore::AXNode::Rect> region = {};  ///< in points of the screen
  double scale = 1;
};
/// Takes a picture and remembers where, so that a later call can name a point of it.
ToolResult shoot(CoreRunner& runner, const ShotWish& wish);

/// A picture of that window, else of the application's front window, else of the screen.
ToolResult shootWindow(CoreRunner& runner, const std::optional<std::string>& app, std::optional<uint32_t> window);

/// The screenshot tool.
ToolResult screenshot(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
