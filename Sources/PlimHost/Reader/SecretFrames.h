#pragma once

#include <optional>
#include <vector>

#include "Desktop/Geometry.h"
#include "PlimCore/Outline/AXNode.h"

namespace plim_host {

class AXReader;

/// Where secrets show in the windows of that part of the screen; missing when not all of it could be looked through in
/// time.
std::optional<std::vector<PlimCore::AXNode::Rect>> secretFrames(AXReader& reader, const Desktop::Rectangle& area,
                                                                std::optional<uint32_t> window = {});

}  // namespace plim_host
