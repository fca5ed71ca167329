#include "PlimCore/Remote/Following.h"

namespace PlimCore {

namespace {

bool sameSize(const FrameFollow::Frame& a, const FrameFollow::Frame& b) {
  return a.width == b.width && a.height == b.height;
}

}  // namespace

FrameFollow::Step FrameFollow::read(const Frame& now) {
  std::optional<Frame> before = std::exchange(last_, now);
  if (sameSize(now, shown_)) {
    if (now == shown_) return {};
    shown_ = now;
    return {Step::Kind::move, now};
  }
  if (!before || !sameSize(now, *before) || (asked_ && sameSize(now, *asked_))) return {};
  asked_ = now;
  return {Step::Kind::resize, now};
}

}  // namespace PlimCore
