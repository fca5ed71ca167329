#pragma once

#include <vector>

#include "Desktop/Geometry.h"
#include "PlimCore/Outline/AXNode.h"

namespace plim_host {

class AXReader;

/// Where secrets show in the windows of that part of the screen, as far as their applications answer in time.
std::vector<PlimCore::AXNode::Rect> secretFrames(AXReader& reader, const Desktop::Rectangle& area);

}  // namespace plim_host
