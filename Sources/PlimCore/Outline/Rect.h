#pragma once

namespace PlimCore {

/// The frame of an element or of a piece of a picture, from its top left corner.
struct Rect {
  double x = 0;
  double y = 0;
  double width = 0;
  double height = 0;

  bool operator==(const Rect&) const = default;
};

}  // namespace PlimCore
