#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "Desktop/Accessibility/Ground.h"
#include "Desktop/Accessibility/Habits.h"

namespace Desktop {

/// What a program of GTK 4 tells of an element on the way down to another.
struct Laid {
  Rectangle frame;         ///< as the program counts
  Point offset = {};       ///< from the corner of what holds it
  bool isPopover = false;  ///< it calls itself so
};

/// Whether it is the name of a class of popovers, which older versions give.
bool isPopoverNamed(std::string_view name);

/// How places are counted in an element that lies in another one. It may be a popover, which is a window of its own:
/// `windows` are those of its program's open popovers on the screen. Missing for one that is not open.
std::optional<Ground> groundIn(const Laid& its, const Laid& holder, const Ground& around,
                               const std::vector<Rectangle>& windows, const Habits& habits);

}  // namespace Desktop
