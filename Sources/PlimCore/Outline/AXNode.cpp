#include "PlimCore/Outline/AXNode.h"

namespace PlimCore {

const AXNode* AXNode::find(int64_t wanted) const {
  if (handle == wanted) return this;
  for (const AXNode& child : children) {
    if (const AXNode* found = child.find(wanted)) return found;
  }
  return nullptr;
}

}  // namespace PlimCore
