#include "Desktop/Accessibility/Popovers.h"

#include <algorithm>
#include <cmath>

namespace Desktop {

bool isPopoverNamed(std::string_view name) { return name == "GtkPopover" || name == "GtkPopoverMenu"; }

std::optional<Ground> groundIn(const Laid& its, const Laid& holder, const Ground& around,
                               const std::vector<Rectangle>& windows, const Habits& habits) {
  // What fills a page lies where the page does, and not as far from it again as that from what holds it.
  const bool fills = its.frame.width == holder.frame.width && its.frame.height == holder.frame.height;
  if (habits.countsPagesTwice && fills && its.offset == holder.offset) {
    return Ground{{around.told.x + its.offset.x, around.told.y + its.offset.y}, around.lies, around.factor};
  }
  // Nothing but a popover reaches out of what holds it.
  const bool mayBe = habits.countsFromHolder ? its.isPopover : !holder.frame.contains(its.frame.center());
  if (!mayBe || windows.empty()) return around;
  constexpr double margin = 24;  // its arrow and its distance to what holds it
  auto differs = [&](const Rectangle& window) {
    return std::max(std::abs(window.width - its.frame.width * around.factor),
                    std::abs(window.height - its.frame.height * around.factor));
  };
  const auto window = std::ranges::min_element(windows, {}, differs);
  if (differs(*window) > margin * around.factor) return its.isPopover ? std::nullopt : std::optional(around);
  const Rectangle& from = habits.countsFromHolder ? holder.frame : its.frame;
  return Ground{.told = {from.x, from.y}, .lies = {window->x, window->y}, .factor = around.factor};
}

}  // namespace Desktop
