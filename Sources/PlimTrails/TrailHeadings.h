#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "PlimTrails/TrailNode.h"

/// What stands over or before an element of a table, where its own name or place may be another one's by then.
namespace PlimTrails::TrailHeadings {

/// Of a spreadsheet's cell the beginnings of its row and column, of an element without a name the heading of its
/// column, of a day in a calendar the month. Empty where nothing tells it. `outOfView`: what headings count as that are
/// not on the screen.
std::vector<std::string> of(const TrailWalk& screen, size_t element, size_t row,
                            const std::vector<std::string>& outOfView = {});

}  // namespace PlimTrails::TrailHeadings
