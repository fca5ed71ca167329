#pragma once

#include <sys/types.h>

#include <optional>
#include <set>
#include <vector>

#include "Desktop/Geometry.h"
#include "PlimCore/Outline/AXNode.h"

namespace plim_host {

class AXReader;

/// What has to be covered in a picture of the screen.
struct Covers {
  struct Frame : PlimCore::AXNode::Rect {
    uint32_t window = 0;  ///< in which it lies; 0 when nobody knows
  };
  std::vector<Frame> secrets;
  std::vector<Frame> persons;                     ///< fields that only the person fills, with something in them or not
  std::vector<PlimCore::AXNode::Rect> unchecked;  ///< what shows of windows that could not be looked through in time
  std::set<pid_t> silent;  ///< programs that tell nothing of what they show: only the picture itself can be read
  bool moved = false;      ///< a window lay elsewhere when it was looked through; some programs always tell it so
  bool operator==(const Covers&) const = default;
};

/// Of the windows in that part of the screen, or of one window wherever it is.
Covers coversOf(AXReader& reader, const Desktop::Rectangle& area, std::optional<uint32_t> window = {});

}  // namespace plim_host
