#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "PlimCore/Outline/AXOutline.h"

namespace PlimCore::OutlineDelta {

/// What changed from one reading to the next: "+ " before a new line, "- " before one that is gone, "  " before the
/// unchanged lines around. Ids are those of the new reading; a line that is gone has none. Empty when nothing changed,
/// missing when so much changed that the whole outline says it better. Lines are compared without their ids, and
/// without the focus. Lines that are `told` elsewhere are no changes.
std::optional<std::string> lines(std::span<const AXRow> from, std::span<const AXRow> to, OutlineView view,
                                 const CorePolicy& policy, const std::vector<std::string>& told = {});

}  // namespace PlimCore::OutlineDelta
