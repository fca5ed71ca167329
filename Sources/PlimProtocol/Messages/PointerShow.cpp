#include "PlimProtocol/Messages/PointerShow.h"

#include <algorithm>
#include <cmath>

namespace PlimProtocol::PointerShow {

using Kind = BrowserPointer::Kind;

std::vector<Beat> beats(const BrowserPointer& step, const std::optional<Point>& from, const Timing& timing) {
  const auto glide = [&](double x, double y) {
    const Point to{std::clamp(x, 0.0, 1.0), std::clamp(y, 0.0, 1.0)};
    const double over =
        from ? std::min(timing.base + timing.perUnit * std::hypot(to.x - from->x, to.y - from->y), timing.most) : 0;
    return Glide{to.x, to.y, over};
  };
  if (step.kind == Kind::type || step.kind == Kind::key) {
    return {Keys{std::max<int64_t>(step.count.value_or(1), 1)}, Hold{timing.keysHold}};
  }
  if (!step.x || !step.y) return {};
  const Glide first = glide(*step.x, *step.y);
  switch (step.kind) {
    case Kind::hover:
      return {first};
    case Kind::scroll:
      return {first, Wheel{step.dx.value_or(0), step.dy.value_or(0)}, Hold{timing.wheelHold}};
    case Kind::drag:
      if (!step.toX || !step.toY) return {};
      return {first, Press{}, glide(*step.toX, *step.toY), Hold{timing.pressHold}};
    default:
      return {first, Press{step.kind == Kind::doubleClick ? 2 : 1, step.kind == Kind::rightClick},
              Hold{timing.pressHold}};
  }
}

std::vector<std::pair<double, BrowserPointer>> script(const std::vector<BrowserPointer>& steps) {
  std::vector<std::pair<double, BrowserPointer>> due;
  double at = 0;
  for (const BrowserPointer& each : steps) due.emplace_back(at += std::max(0.0, each.after.value_or(0)), each);
  return due;
}

const std::vector<Tutorial>& tutorials() {
  static const std::vector<Tutorial> all = [] {
    const std::string tab = "tutorial";
    return std::vector<Tutorial>{
        {"tour",
         "에이전트 손 보기",
         {{.tab = tab, .kind = Kind::hover, .x = 0.3, .y = 0.25, .after = 0.4},
          {.tab = tab, .kind = Kind::click, .x = 0.4, .y = 0.3, .after = 1.0},
          {.tab = tab, .kind = Kind::type, .count = 8, .after = 0.8},
          {.tab = tab, .kind = Kind::scroll, .x = 0.5, .y = 0.6, .dx = 0, .dy = 0.4, .after = 1.4},
          {.tab = tab, .kind = Kind::doubleClick, .x = 0.7, .y = 0.5, .after = 1.2},
          {.tab = tab, .kind = Kind::drag, .x = 0.2, .y = 0.7, .toX = 0.8, .toY = 0.7, .after = 1.4},
          {.tab = tab, .kind = Kind::click, .x = 0.5, .y = 0.85, .after = 1.4}}}};
  }();
  return all;
}

BASE_FIELDS(Tutorial) {
  field("id", it.id);
  field("title", it.title);
  field("steps", it.steps);
}

}  // namespace PlimProtocol::PointerShow
