#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "PlimCore/Person/PinComment.h"

namespace PlimCore {

struct CorePolicy;

namespace PinPicture {

/// The part of the screen to picture for a comment: the element with a margin, or a square around the point when there
/// is none or it is too large.
PinRect region(const PinPoint& point, const std::optional<PinRect>& element, const CorePolicy& policy);

}  // namespace PinPicture

namespace PinMark {

/// In pixels.
struct Size {
  int64_t width = 0;
  int64_t height = 0;
  bool operator==(const Size&) const = default;
};

/// Where the person pointed in the comment's picture, as shares of its width and height. Missing when the picture
/// cannot be of that region or the point lies outside.
std::optional<PinPoint> place(const PinComment& comment, const Size& picture, const CorePolicy& policy);
/// From the head of the file; nothing of the picture is decoded.
std::optional<Size> sizeOfPNG(std::string_view bytes);

}  // namespace PinMark

}  // namespace PlimCore
