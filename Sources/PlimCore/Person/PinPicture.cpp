#include "PlimCore/Person/PinPicture.h"

#include <algorithm>
#include <cmath>

#include "Base/Text/Bytes.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

PinRect around(double x, double y, double width, double height) {
  return {x - width / 2, y - height / 2, width, height};
}

}  // namespace

PinRect PinPicture::region(const PinPoint& point, const std::optional<PinRect>& element, const CorePolicy& policy) {
  if (element) {
    double width = element->width + 2 * policy.commentPictureMargin;
    double height = element->height + 2 * policy.commentPictureMargin;
    if (width <= policy.commentPictureMax && height <= policy.commentPictureMax) {
      return around(element->x + element->width / 2, element->y + element->height / 2,
                    std::max(width, policy.commentPictureMin), std::max(height, policy.commentPictureMin));
    }
  }
  return around(point.x, point.y, policy.commentPictureAround, policy.commentPictureAround);
}

std::optional<PinPoint> PinMark::place(const PinComment& comment, const Size& picture, const CorePolicy& policy) {
  PinRect region = PinPicture::region(comment.point, comment.element ? comment.element->frame : std::nullopt, policy);
  if (picture.width <= 0 || picture.height <= 0 || !(region.width > 0) || !(region.height > 0)) return std::nullopt;
  double shape = region.width / region.height;
  double itsShape = static_cast<double>(picture.width) / static_cast<double>(picture.height);
  if (!(std::abs(itsShape - shape) <= policy.pinMarkShapeSlack * shape)) return std::nullopt;
  PinPoint place{(comment.point.x - region.x) / region.width, (comment.point.y - region.y) / region.height};
  bool inside = 0 <= place.x && place.x <= 1 && 0 <= place.y && place.y <= 1;
  return inside ? std::optional(place) : std::nullopt;
}

std::optional<PinMark::Size> PinMark::sizeOfPNG(std::string_view bytes) {
  constexpr std::string_view signature = "\x89PNG\r\n\x1a\n";
  if (bytes.size() < 24 || !bytes.starts_with(signature) || bytes.substr(12, 4) != "IHDR") return std::nullopt;
  bytes.remove_prefix(16);
  auto width = Base::take<uint32_t>(bytes);
  return Size{width, Base::take<uint32_t>(bytes)};
}

}  // namespace PlimCore
