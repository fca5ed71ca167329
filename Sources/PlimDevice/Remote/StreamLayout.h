#pragma once

#include <optional>

namespace PlimCore {

struct CorePolicy;

/// How a device's screen is divided between the desktop's picture and the rest of the viewer. Lengths are points.
struct StreamLayout {
  enum class Kind {
    cover,  ///< the picture above
    desk,   ///< the same with more room for it, or above a fold
    book,   ///< to the left of a fold
    phone,
    flat
  };
  /// The device's fold within its screen.
  struct Fold {
    double x = 0, y = 0, width = 0, height = 0;
  };

  Kind kind = Kind::phone;
  double split = 0;  ///< where the picture's part ends: from above, in a book from the left
  double gap = 0;    ///< the width of the fold

  /// `share`: of the height, as the person likes the picture.
  static StreamLayout of(double width, double height, const std::optional<Fold>& fold, std::optional<double> share,
                         const CorePolicy& policy);
  bool operator==(const StreamLayout&) const = default;
};

namespace WindowFit {
struct Size {
  double width = 0, height = 0;
  bool operator==(const Size&) const = default;
};
/// A size of about the same area with the given width to height; missing unless all are above 0.
std::optional<Size> size(double width, double height, double aspect);
}  // namespace WindowFit

}  // namespace PlimCore
