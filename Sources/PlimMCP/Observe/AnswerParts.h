#pragma once

#include <optional>
#include <string>

#include "PlimCore/Outline/AXSnapshot.h"
#include "PlimMCP/Server/ToolRunner.h"

/// What the answers of several tools have in common.
namespace PlimMCP {

JSON frameJSON(const PlimCore::AXNode::Rect& frame);
/// Why something may be there although the reading does not hold it, with what to do about it; missing when it holds
/// all.
std::optional<std::string> gapIn(const PlimCore::AXSnapshot& snapshot);
/// Adds the members of another answer that this one does not have itself.
void addMissing(JSON::Object& answer, const JSON& more);

/// Where a text was read that an application shows beside its elements, as the title of a window.
PlimCore::TextSource shownBy(const std::optional<std::string>& app);

/// What an application tells beside its window. Pages have a say in it, so secrets are hidden.
JSON::Array notesJSON(const std::vector<std::string>& notes, const std::optional<std::string>& app,
                      const CoreRunner& runner);

}  // namespace PlimMCP
