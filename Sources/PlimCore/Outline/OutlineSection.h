#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "PlimCore/Outline/AXOutline.h"

namespace PlimCore::OutlineSection {

inline constexpr std::string_view heading = "AXHeading";

/// The rows of a heading and of what follows it, up to the next heading of its level or above, or to the end of the
/// page region that it stands in. Missing when the tree has no heading with that handle.
std::optional<std::vector<AXRow>> rows(const AXNode& root, int64_t handle, const OutlineStyle& style);

}  // namespace PlimCore::OutlineSection
