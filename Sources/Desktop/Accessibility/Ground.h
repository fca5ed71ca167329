#pragma once

#include "Desktop/Geometry.h"

namespace Desktop {

/// Where a window lies, and where its program says that it does. Programs count in points of their own, which are
/// several pixels each on a fine screen, and some count from the window's corner.
struct Ground {
  Point told;         ///< a corner of the window as its program tells it
  Point lies;         ///< the same corner on the screen
  double factor = 1;  ///< how many of the screen's points one of the program's is

  Rectangle onScreen(const Rectangle& its) const {
    return {lies.x + (its.x - told.x) * factor, lies.y + (its.y - told.y) * factor, its.width * factor,
            its.height * factor};
  }
  /// As the program counts.
  Point within(Point point) const {
    return {told.x + (point.x - lies.x) / factor, told.y + (point.y - lies.y) / factor};
  }
  Rectangle within(const Rectangle& area) const {
    const Point corner = within(Point{area.x, area.y});
    return {corner.x, corner.y, area.width / factor, area.height / factor};
  }
  /// That of the pages in this window of Chromium, which tells their places in the screen's own points.
  Ground ofPages() const { return {.told = {told.x * factor, told.y * factor}, .lies = lies}; }
  bool operator==(const Ground&) const = default;
};

}  // namespace Desktop
