#include "PlimCore/Outline/ShotVeil.h"

#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"

namespace PlimCore::ShotVeil {
namespace {

/// The whole pixels between the edges, as far as they lie in the picture.
std::optional<Rect> box(double left, double top, double right, double bottom, double width, double height) {
  left = std::max(0.0, std::floor(left));
  top = std::max(0.0, std::floor(top));
  right = std::min(width, std::ceil(right));
  bottom = std::min(height, std::ceil(bottom));
  if (!(left < right && top < bottom)) return std::nullopt;
  return Rect{left, top, right - left, bottom - top};
}

/// The smaller of the two lies half on the other.
bool isSame(const Rect& a, const Rect& b) {
  const double width = std::min(a.x + a.width, b.x + b.width) - std::max(a.x, b.x);
  const double height = std::min(a.y + a.height, b.y + b.height) - std::max(a.y, b.y);
  if (width <= 0 || height <= 0) return false;
  return 2 * width * height >= std::min(a.width * a.height, b.width * b.height);
}

}  // namespace

std::vector<Rect> valueBoxes(const std::vector<Base::Range>& spans, std::string_view value, const Rect& field,
                             const std::function<std::optional<Rect>(Base::Range)>& frameOf) {
  if (spans.empty()) return {};
  if (Base::lines(value).size() > 1) return {field};
  std::vector<Rect> boxes;
  for (const Base::Range& span : spans) {
    std::optional<Rect> frame = frameOf(span);
    if (!frame) return {field};
    boxes.push_back(*frame);
  }
  return boxes;
}

std::vector<Rect> pixels(const std::vector<Rect>& frames, const Shot& shot, double pad) {
  std::vector<Rect> boxes;
  if (!(shot.pointsPerPixel > 0)) return boxes;
  auto inPixels = [&](double points) { return points / shot.pointsPerPixel; };
  for (const Rect& frame : frames) {
    auto one = box(inPixels(frame.x - pad - shot.x), inPixels(frame.y - pad - shot.y),
                   inPixels(frame.x + frame.width + pad - shot.x), inPixels(frame.y + frame.height + pad - shot.y),
                   shot.width, shot.height);
    if (one) boxes.push_back(*one);
  }
  return boxes;
}

std::optional<Rect> read(const Rect& share, double width, double height, double pad) {
  const double more = share.height * height * pad;
  return box(share.x * width - more, (1 - share.y - share.height) * height - more,
             (share.x + share.width) * width + more, (1 - share.y) * height + more, width, height);
}

size_t distinct(const std::vector<Rect>& boxes) {
  std::vector<Rect> kept;
  for (const Rect& each : boxes) {
    if (std::ranges::none_of(kept, [&](const Rect& other) { return isSame(each, other); })) kept.push_back(each);
  }
  return kept.size();
}

std::string note(size_t count) {
  return std::to_string(count) + (count == 1 ? " secret" : " secrets") +
         " covered in black; observe or find gives each as {{secret:ID}} to pass on";
}

}  // namespace PlimCore::ShotVeil
