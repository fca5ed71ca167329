#include "PlimCore/Remote/Watches.h"

#include <cmath>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

void RestWatch::frames(int64_t perSecond, double now) {
  if (perSecond >= policy_.restMovingFps) busyAt_ = now;
}

void RestWatch::cards(bool shown, double now) {
  cards_ = shown;
  busyAt_ = now;
}

bool RestWatch::touched(double now) {
  busyAt_ = now;
  return std::exchange(resting_, false);
}

bool RestWatch::tick(double now) {
  if (resting_ || cards_ || now - busyAt_ < policy_.restAfter) return false;
  resting_ = true;
  return true;
}

void PointerWatch::clientMoved(double x, double y, double now) {
  last_ = {x, y};
  settleUntil_ = now + policy_.macPointerSettle;
}

bool PointerWatch::read(double x, double y, double now) {
  if (now < settleUntil_) return false;
  auto near = [&](double a, double b) { return std::abs(a - b) < policy_.macPointerSlop; };
  if (last_ && near(x, last_->first) && near(y, last_->second)) return false;
  last_ = {x, y};
  return true;
}

}  // namespace PlimCore
