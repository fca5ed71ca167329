#pragma once

#include <optional>

#include "Desktop/Accessibility/Accessibility.h"
#include "PlimCore/Outline/AXNode.h"

/// Elements of the desktop as outlines have them.
namespace plim_host {

/// Without what is inside of it.
PlimCore::AXNode node(const Desktop::Properties& properties, int64_t handle = 0);
/// The elements that the walk began with, each with what is inside of it. Their handles count from `first` on in the
/// order of the tree; without it all are 0.
std::vector<PlimCore::AXNode> nodes(const Desktop::Tree& tree, std::optional<int64_t> first = std::nullopt);

/// The host of a page's address, as outlines tell it.
std::optional<std::string> siteOf(const std::string& address);

inline PlimCore::AXNode::Rect rect(const Desktop::Rectangle& frame) {
  return {frame.x, frame.y, frame.width, frame.height};
}
inline std::optional<PlimCore::AXNode::Rect> rect(const std::optional<Desktop::Rectangle>& frame) {
  return frame ? std::optional(rect(*frame)) : std::nullopt;
}

}  // namespace plim_host
