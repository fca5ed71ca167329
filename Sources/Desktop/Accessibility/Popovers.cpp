#include "Desktop/Accessibility/Popovers.h"

#include <algorithm>
#include <cmath>

namespace Desktop {

std::optional<Ground> inPopover(const Ground& around, const Rectangle& told, Point holder,
                                const std::vector<Rectangle>& windows) {
  constexpr double margin = 24;  // its arrow and its distance to what holds it
  auto differs = [&](const Rectangle& window) {
    return std::max(std::abs(window.width - told.width * around.factor),
                    std::abs(window.height - told.height * around.factor));
  };
  const auto its = std::ranges::min_element(windows, {}, differs);
  if (its == windows.end() || differs(*its) > margin * around.factor) return std::nullopt;
  return Ground{.told = holder, .lies = {its->x, its->y}, .factor = around.factor};
}

}  // namespace Desktop
