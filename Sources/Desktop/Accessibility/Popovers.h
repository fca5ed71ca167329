#pragma once

#include <optional>
#include <vector>

#include "Desktop/Accessibility/Ground.h"

namespace Desktop {

/// How places in a popover of GTK 4 are counted. It is a window of its own, and its program tells places as if that
/// window began at the corner of what holds the popover. `told` and `holder` are the places of these two as the program
/// tells them, `windows` those of its open popovers on the screen. Missing when none of them can be it.
std::optional<Ground> inPopover(const Ground& around, const Rectangle& told, Point holder,
                                const std::vector<Rectangle>& windows);

}  // namespace Desktop
