#include "PlimCore/Remote/Viewport.h"

#include <algorithm>
#include <cmath>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

namespace {

bool anyEmpty(Viewport::Size pane, Viewport::Size video) {
  return !(pane.width > 0 && pane.height > 0 && video.width > 0 && video.height > 0);
}

/// What of the picture is in the middle of the pane on one axis, so that the pane never shows beyond its edge.
double middle(double pane, double picture, double wanted) {
  double half = picture > 1 ? pane / 2 / picture : pane / 2;
  return half >= 0.5 ? 0.5 : std::clamp(wanted, half, 1 - half);
}

double placed(double pane, double picture, double center) {
  return pane >= picture ? (pane - picture) / 2 : pane / 2 - center * picture;
}

/// How far a place lies in one of the two edges of the pane.
double beyond(double place, double pane, double margin) {
  if (place < margin) return place - margin;
  return std::max(place - (pane - margin), 0.0);
}

}  // namespace

double Viewport::level(Size pane, Size video) const {
  if (anyEmpty(pane, video) || !zoomed_) return 1;
  if (chosen_) return *chosen_;
  double wide = pane.width / video.width, high = pane.height / video.height;
  double fill = std::max(wide, high) / std::min(wide, high);
  return fill >= policy_.zoomLeast ? fill : policy_.zoomPlain;
}

std::pair<double, double> Viewport::center(const Rect& picture, Size pane) const {
  return {middle(pane.width, picture.width, center_.first), middle(pane.height, picture.height, center_.second)};
}

Viewport::Rect Viewport::picture(Size pane, Size video) const {
  double scale = 0;
  if (!anyEmpty(pane, video)) {
    scale = std::min(pane.width / video.width, pane.height / video.height) * level(pane, video);
  }
  Rect picture{0, 0, video.width * scale, video.height * scale};
  auto [x, y] = center(picture, pane);
  picture.x = placed(pane.width, picture.width, x);
  picture.y = placed(pane.height, picture.height, y);
  return picture;
}

void Viewport::zoom(bool on) {
  zoomed_ = on;
  center_ = pointer_;
}

void Viewport::pointer(double x, double y, Size pane, Size video) {
  pointer_ = {x, y};
  Rect shown = picture(pane, video);
  if (!zoomed_ || !(shown.width > 0 && shown.height > 0)) return;
  auto [middleX, middleY] = center(shown, pane);
  double right = beyond(x * shown.width + shown.x, pane.width, pane.width * policy_.zoomEdge);
  double down = beyond(y * shown.height + shown.y, pane.height, pane.height * policy_.zoomEdge);
  center_ = {middleX + right / shown.width, middleY + down / shown.height};
}

void Viewport::step(int direction, Size pane, Size video) {
  if (direction == 0 || !zoomed_) return;
  constexpr double slack = 0.01;
  const double now = level(pane, video);
  const std::vector<double>& steps = policy_.zoomSteps;
  if (direction > 0) {
    auto next = std::ranges::find_if(steps, [&](double each) { return each > now + slack; });
    if (next != steps.end()) chosen_ = *next;
  } else {
    auto next = std::find_if(steps.rbegin(), steps.rend(), [&](double each) { return each < now - slack; });
    if (next != steps.rend()) chosen_ = *next;
  }
}

PadReach PadReach::displays(const std::vector<Frame>& frames, const Frame& streamed) {
  PadReach reach;
  if (!(streamed.width > 0 && streamed.height > 0)) return reach;
  for (const Frame& each : frames) {
    reach.minX = std::min(reach.minX, (each.x - streamed.x) / streamed.width);
    reach.minY = std::min(reach.minY, (each.y - streamed.y) / streamed.height);
    reach.maxX = std::max(reach.maxX, (each.x + each.width - streamed.x) / streamed.width);
    reach.maxY = std::max(reach.maxY, (each.y + each.height - streamed.y) / streamed.height);
  }
  return reach;
}

std::pair<double, double> PadReach::clamp(double x, double y) const {
  return {std::clamp(x, minX, maxX), std::clamp(y, minY, maxY)};
}

std::pair<double, double> PadReach::onDisplay(double x, double y, const std::vector<Frame>& frames) {
  std::pair<double, double> nearest{x, y};
  std::optional<double> least;
  for (const Frame& each : frames) {
    if (!(each.width > 0 && each.height > 0)) continue;
    std::pair there{std::max(std::min(x, each.x + each.width - 1), each.x),
                    std::max(std::min(y, each.y + each.height - 1), each.y)};
    double distance = std::hypot(there.first - x, there.second - y);
    if (least && distance >= *least) continue;
    least = distance;
    nearest = there;
  }
  return nearest;
}

}  // namespace PlimCore
