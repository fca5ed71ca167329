#pragma once

#include "PlimCore/Outline/AXSnapshot.h"

/// Small outlines for tests.

inline PlimCore::AXNode element(int64_t handle, std::string role, std::string label,
                                std::vector<PlimCore::AXNode> children = {}) {
  PlimCore::AXNode node{.handle = handle, .role = std::move(role), .label = std::move(label)};
  node.children = std::move(children);
  return node;
}

inline PlimCore::AXNode withValue(PlimCore::AXNode node, std::string value) {
  node.value = std::move(value);
  return node;
}

/// A window with these elements.
inline PlimCore::AXSnapshot window(std::string id, std::string bundleID, std::vector<PlimCore::AXNode> elements) {
  return {.id = std::move(id),
          .app = "Editor",
          .bundleID = std::move(bundleID),
          .root = element(1, "AXWindow", "Letter", std::move(elements))};
}
