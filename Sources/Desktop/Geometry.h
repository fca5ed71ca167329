#pragma once

#include <algorithm>

namespace Desktop {

/// Everything on the screen is measured in points from the top-left corner of the desktop, y growing downwards. One
/// point is one pixel.
struct Point {
  double x = 0, y = 0;
  bool operator==(const Point&) const = default;
};

struct Size {
  double width = 0, height = 0;
  bool operator==(const Size&) const = default;
};

struct Rectangle {
  double x = 0, y = 0, width = 0, height = 0;

  double right() const { return x + width; }
  double bottom() const { return y + height; }
  Point center() const { return {x + width / 2, y + height / 2}; }
  bool empty() const { return width <= 0 || height <= 0; }
  /// The left and upper edges belong to it, the others do not.
  bool contains(Point point) const { return point.x >= x && point.y >= y && point.x < right() && point.y < bottom(); }
  /// Whether the two have any area in common.
  bool meets(const Rectangle& other) const {
    return !empty() && !other.empty() && x < other.right() && other.x < right() && y < other.bottom() &&
           other.y < bottom();
  }
  /// The area of both, empty when they do not meet.
  Rectangle common(const Rectangle& other) const {
    double left = std::max(x, other.x), top = std::max(y, other.y);
    return {left, top, std::min(right(), other.right()) - left, std::min(bottom(), other.bottom()) - top};
  }
  bool operator==(const Rectangle&) const = default;
};

}  // namespace Desktop
