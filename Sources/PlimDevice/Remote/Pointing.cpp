#include "PlimDevice/Remote/Pointing.h"

#include <cmath>

#include "PlimCore/Settings/CorePolicy.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {

void DrawnPointer::pad(bool on) {
  pad_ = shown_ = on;
  if (on && !at_) at_ = {0.5, 0.5};
}

void DrawnPointer::macMoved(Point to) {
  at_ = to;
  shown_ = pad_ || (to.x >= 0 && to.x <= 1 && to.y >= 0 && to.y <= 1);
}

void DrawnPointer::ownInput() {
  if (!pad_) shown_ = false;
}

LoupePress::LoupePress(PicturePoint at, double now, const CorePolicy& policy)
    : at_(at), stillAt_(at), stillSince_(now), hold_(policy.loupeGrabHold), slop_(policy.loupeStillSlop) {}

PlimWords::Phrase LoupePress::name(Stage stage) {
  switch (stage) {
    case Stage::grabbed:
      return PlimWords::phrase("잡았어요");
    case Stage::dragging:
      return PlimWords::phrase("끄는 중");
    default:
      return PlimWords::phrase("조준 중");
  }
}

std::vector<LoupePress::Send> LoupePress::moved(PicturePoint to, double now) {
  at_ = to;
  bool away = std::hypot(to.x - stillAt_.x, to.y - stillAt_.y) > slop_;
  if (grabbed()) {
    if (away) stage_ = Stage::dragging;
    return {{Send::Kind::move, to}};
  }
  if (away) {
    stillAt_ = to;
    stillSince_ = now;
  }
  return {};
}

std::vector<LoupePress::Send> LoupePress::tick(double now) {
  if (grabbed() || now - stillSince_ < hold_) return {};
  stage_ = Stage::grabbed;
  stillAt_ = at_;
  stillSince_ = now;
  return {{Send::Kind::down, at_}};
}

std::vector<LoupePress::Send> LoupePress::lifted() {
  if (grabbed()) return {{Send::Kind::up, at_}};
  return {{Send::Kind::down, at_}, {Send::Kind::up, at_}};
}

Momentum::Momentum(double dx, double dy, const CorePolicy& policy)
    : dx_(dx), dy_(dy), decayPerMs_(policy.momentumDecayPerMs), stopSpeed_(policy.momentumStopSpeed) {}

std::optional<Momentum> Momentum::of(double dx, double dy, const CorePolicy& policy) {
  if (!std::isfinite(dx) || !std::isfinite(dy) || std::hypot(dx, dy) < policy.momentumStartSpeed) return std::nullopt;
  return Momentum(dx, dy, policy);
}

bool Momentum::isDone() const { return std::hypot(dx_, dy_) < stopSpeed_; }

std::pair<double, double> Momentum::step(double seconds) {
  if (!(seconds > 0) || isDone()) return {0, 0};
  const double perSecond = std::log(decayPerMs_) * 1000, left = std::exp(perSecond * seconds);
  const double way = (left - 1) / perSecond;
  std::pair<double, double> moved{dx_ * way, dy_ * way};
  dx_ *= left;
  dy_ *= left;
  return moved;
}

}  // namespace PlimCore
