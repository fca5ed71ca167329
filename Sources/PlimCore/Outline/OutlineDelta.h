#pragma once

#include <optional>
#include <span>
#include <string>

#include "PlimCore/Outline/AXOutline.h"

namespace PlimCore::OutlineDelta {

/// The longest beginning of the rows whose text has at most `chars` characters.
std::span<const AXRow> fitting(std::span<const AXRow> rows, OutlineView view, size_t chars);

/// What changed from one reading to the next: "+ " before a new line, "- " before one that is gone, "  " before the
/// unchanged lines around. Ids are those of the new reading; a line that is gone has none. Empty when nothing changed,
/// missing when so much changed that the whole outline says it better. Lines are compared without their ids.
std::optional<std::string> lines(std::span<const AXRow> from, std::span<const AXRow> to, OutlineView view,
                                 const CorePolicy& policy);

}  // namespace PlimCore::OutlineDelta
