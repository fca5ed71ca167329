#include "PlimCore/Remote/HeldKeys.h"

#include <cmath>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

namespace {

/// The modifier keys, first those on the left, then those on the right.
constexpr uint16_t firstModifier = 224, lastModifier = 231;

}  // namespace

HeldKeys::Modifiers HeldKeys::modifiers() const {
  auto held = [&](uint16_t left) { return down_.contains(left) || down_.contains(left + 4); };
  return {held(224), held(225), held(226), held(227)};
}

std::optional<HeldKeys::Stroke> HeldKeys::key(uint16_t usage, bool down) {
  if (down) {
    down_.insert(usage);
  } else if (down_.erase(usage) == 0) {
    return std::nullopt;
  }
  return Stroke{usage, down, modifiers()};
}

std::vector<HeldKeys::Stroke> HeldKeys::releaseAll() {
  std::vector<uint16_t> keys, last;
  for (uint16_t usage : down_) (usage >= firstModifier && usage <= lastModifier ? last : keys).push_back(usage);
  keys.insert(keys.end(), last.begin(), last.end());
  std::vector<Stroke> strokes;
  for (uint16_t usage : keys) strokes.push_back(*key(usage, false));
  return strokes;
}

int64_t ClickCount::down(double x, double y, double now, bool fresh) {
  bool again = !fresh && last_ && now - last_->at < policy_.multiClickInterval &&
               std::hypot(x - last_->x, y - last_->y) < policy_.multiClickSlop;
  last_ = {now, x, y, again ? last_->count + 1 : 1};
  return last_->count;
}

}  // namespace PlimCore
