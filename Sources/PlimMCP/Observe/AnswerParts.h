#pragma once

#include "PlimCore/Outline/AXNode.h"
#include "PlimMCP/Server/ToolRunner.h"

/// What the answers of several tools have in common.
namespace PlimMCP {

JSON frameJSON(const PlimCore::AXNode::Rect& frame);
/// Adds the members of another answer that this one does not have itself.
void addMissing(JSON::Object& answer, const JSON& more);

}  // namespace PlimMCP
