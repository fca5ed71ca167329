#include "PlimDevice/Remote/StreamLayout.h"

#include <algorithm>
#include <cmath>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

StreamLayout StreamLayout::of(double width, double height, const std::optional<Fold>& fold, std::optional<double> share,
                              const CorePolicy& policy) {
  if (fold && fold->width > 0 && fold->height > 0) {
    if (fold->width >= fold->height) return {Kind::desk, std::max(fold->y, 0.0), fold->height};
    return {Kind::book, std::max(fold->x, 0.0), fold->width};
  }
  if (width > height) return {height >= policy.deskMinWidth ? Kind::flat : Kind::phone};
  if (width >= policy.deskMinWidth) {
    double part =
        std::min(std::max(share.value_or(policy.deskPictureShare), policy.deskShareLeast), policy.deskShareMost);
    return {Kind::desk, std::round(height * part)};
  }
  if (height > 0 && width / height >= policy.coverMinAspect) {
    return {Kind::cover, std::round(std::min(height * 0.5, width * policy.coverPictureShare))};
  }
  return {Kind::phone};
}

std::optional<WindowFit::Size> WindowFit::size(double width, double height, double aspect) {
  if (!(width > 0 && height > 0 && aspect > 0)) return std::nullopt;
  double wide = std::sqrt(width * height * aspect);
  return Size{std::round(wide), std::round(wide / aspect)};
}

}  // namespace PlimCore
