#include "PlimCore/Browser/BrowserHands.h"

#include <algorithm>
#include <cmath>

namespace PlimCore::BrowserHands {
namespace {

bool hasSize(const Viewport& in) { return in.width > 0 && in.height > 0 && in.scale > 0; }

std::optional<Point> finite(double x, double y) {
  return std::isfinite(x) && std::isfinite(y) ? std::optional(Point(x, y)) : std::nullopt;
}

}  // namespace

std::optional<Point> point(double x, double y, const Viewport& in) {
  if (!hasSize(in) || !(x >= 0 && x <= 1 && y >= 0 && y <= 1)) return std::nullopt;
  return finite(x * in.width / in.scale, std::max(y * in.height - in.offsetTop, 0.0) / in.scale);
}

std::optional<Point> fraction(double x, double y, const Viewport& in) {
  if (!hasSize(in)) return std::nullopt;
  return finite(x * in.scale / in.width, (in.offsetTop + y * in.scale) / in.height);
}

Point scroll(double dx, double dy, const Viewport& in) { return {dx * in.width, dy * in.height}; }

double held(std::optional<double> seconds, double usual, double most) {
  double wanted = seconds && std::isfinite(*seconds) ? *seconds : usual;
  return std::min(std::max(wanted, 0.0), most);
}

std::optional<Box> around(std::span<const Box> boxes) {
  std::optional<Box> all;  // left, top, right, bottom
  for (const Box& box : boxes) {
    if (box.size() != 4 || !(box[2] > 0 && box[3] > 0)) continue;
    if (!all) all = Box{box[0], box[1], box[0] + box[2], box[1] + box[3]};
    Box& sides = *all;
    sides = {std::min(sides[0], box[0]), std::min(sides[1], box[1]), std::max(sides[2], box[0] + box[2]),
             std::max(sides[3], box[1] + box[3])};
  }
  if (!all) return std::nullopt;
  return Box{(*all)[0], (*all)[1], (*all)[2] - (*all)[0], (*all)[3] - (*all)[1]};
}

std::optional<Box> focus(const Box& box, const Viewport& in, Focus how) {
  if (box.size() != 4 || !(box[2] > 0 && box[3] > 0) || !hasSize(in) || !(how.least > 0 && how.aspect > 0)) {
    return std::nullopt;
  }
  const double x = box[0] * in.scale / in.width, y = (in.offsetTop + box[1] * in.scale) / in.height;
  const double boxWidth = box[2] * in.scale / in.width, boxHeight = box[3] * in.scale / in.height;
  if (!finite(x + boxWidth, y + boxHeight) || x >= 1 || y >= 1 || x + boxWidth <= 0 || y + boxHeight <= 0) {
    return std::nullopt;
  }
  double width = std::min(std::max(boxWidth * 1.5, how.least), 1.0);
  double height = in.width * width / how.aspect / in.height;
  if (boxHeight * 1.5 > height) {
    height = std::min(boxHeight * 1.5, 1.0);
    width = std::min(height * in.height * how.aspect / in.width, 1.0);
  }
  height = std::min(height, 1.0);
  auto inside = [](double centre, double size) { return std::clamp(centre - size / 2, 0.0, 1.0 - size); };
  return Box{inside(x + boxWidth / 2, width), inside(y + boxHeight / 2, height), width, height};
}

bool moved(const std::optional<Box>& from, const std::optional<Box>& to) {
  if (!from || !to) return from.has_value() != to.has_value();
  return !std::ranges::equal(*from, *to, [](double a, double b) { return std::abs(a - b) <= 0.01; });
}

}  // namespace PlimCore::BrowserHands
