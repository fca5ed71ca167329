#pragma once

#include <algorithm>

/// Places on the screen: points from the top-left corner of the desktop, y growing downwards.
namespace Desktop {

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

  Point origin() const { return {x, y}; }
  Size size() const { return {width, height}; }
  Point centre() const { return {x + width / 2, y + height / 2}; }
  double right() const { return x + width; }
  double bottom() const { return y + height; }
  bool empty() const { return width <= 0 || height <= 0; }
  /// The left and upper edges belong to it, the others do not.
  bool contains(Point point) const { return point.x >= x && point.x < right() && point.y >= y && point.y < bottom(); }
  /// What both cover; empty when they do not meet.
  Rectangle intersection(const Rectangle& other) const {
    double left = std::max(x, other.x), top = std::max(y, other.y);
    return {left, top, std::max(0.0, std::min(right(), other.right()) - left),
            std::max(0.0, std::min(bottom(), other.bottom()) - top)};
  }
  bool operator==(const Rectangle&) const = default;
};

}  // namespace Desktop
