#include "PlimDevice/Remote/TouchRules.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

namespace {

using Point = TouchRules::Point;
using Touch = TouchRules::Touch;

Point pointOf(double x, double y) { return {static_cast<float>(x), static_cast<float>(y)}; }
Point clamped(const Touch& touch) { return pointOf(std::clamp(touch.x, 0.0, 1.0), std::clamp(touch.y, 0.0, 1.0)); }

std::optional<Point> inside(const Touch& touch) {
  bool isIn = touch.x >= 0 && touch.x <= 1 && touch.y >= 0 && touch.y <= 1;
  return isIn ? std::optional(pointOf(touch.x, touch.y)) : std::nullopt;
}

void append(TouchRules::Effects& effects, TouchRules::Effects more) {
  effects.insert(effects.end(), std::make_move_iterator(more.begin()), std::make_move_iterator(more.end()));
}

}  // namespace

std::optional<Point> TouchRules::aim(Surface surface, const Touch& touch) const {
  return relative(surface) ? pointer_.at() : inside(touch);
}

std::optional<Point> TouchRules::grip(Surface surface, const Touch& touch) const {
  return relative(surface) ? pointer_.at() : clamped(touch);
}

void TouchRules::ownInput() {
  pointer_.ownInput();
  desktop_.somethingElse();
}

TouchRules::Effects TouchRules::switchPad(bool on) {
  pointer_.pad(on);
  return {StopCoast{}};
}

TouchRules::Effects TouchRules::setMode(Mode mode) {
  mode_ = mode;
  return switchPad(mode == Mode::trackpad || padShown_);
}

TouchRules::Effects TouchRules::showPad(bool shown) {
  padShown_ = shown;
  return switchPad(shown || mode_ == Mode::trackpad);
}

TouchRules::Effects TouchRules::armGrab(bool armed) {
  if (armed == grabArmed_) return {};
  grabArmed_ = armed;
  return {Feel::tap};
}

TouchRules::Effects TouchRules::click(Button button, Point at) {
  ownInput();
  pointer_.moved(at);
  return {StopCoast{}, Pointer{Press::down, button, at}, Pointer{Press::up, button, at}};
}

/// Moves the drawn pointer as far as the finger went.
TouchRules::Effects TouchRules::moveBy(const Touch& from, const Touch& to) {
  if (to.x == from.x && to.y == from.y) return {};
  const double speed = zoomed_ ? policy_.zoomTrackpadSpeed : policy_.trackpadSpeed;
  Point base = pointer_.at().value_or(Point{0.5, 0.5});
  auto [x, y] = reach_.clamp(base.x + speed * (to.x - from.x), base.y + speed * (to.y - from.y));
  pointer_.moved(pointOf(x, y));
  return {Pointer{Press::move, Button::left, *pointer_.at()}};
}

TouchRules::Effects TouchRules::moveTo(const Touch& to) {
  pointer_.moved(clamped(to));
  return {Pointer{Press::move, Button::left, *pointer_.at()}};
}

TouchRules::Effects TouchRules::tap(Surface surface, const Touch& touch, double now) {
  if (!relative(surface)) lastTapAt_ = now;
  auto at = aim(surface, touch);
  return at ? click(Button::left, *at) : Effects();
}

TouchRules::Effects TouchRules::twoFingerTap(Surface surface, const Touch& touch) {
  auto at = aim(surface, touch);
  if (!at) return {};
  Effects effects = click(Button::right, *at);
  effects.push_back(Feel::tap);
  return effects;
}

TouchRules::Effects TouchRules::pan(Phase phase, Surface surface, int fingers, const Touch& touch,
                                    std::optional<Velocity> velocity) {
  if (phase == Phase::began) return beginPan(surface, fingers, touch);
  return phase == Phase::moved ? movePan(touch) : endPan(phase, touch, velocity);
}

TouchRules::Effects TouchRules::beginPan(Surface surface, int fingers, const Touch& touch) {
  pan_ = {};
  if (crowd_ >= policy_.desktopFingers) return {};
  ownInput();
  if (crowd_ <= 1 && grabArmed_ && fingers == 1) {
    pan_ = Dragging{surface, touch};
    auto at = grip(surface, touch);
    if (!at) return {StopCoast{}};
    return {StopCoast{}, Pointer{Press::firstDown, Button::left, *at}, Feel::held};
  }
  if (fingers == 1 && relative(surface)) {
    pan_ = Moving{touch};
  } else {
    pan_ = Scrolling{surface, std::nullopt, touch};
  }
  return {StopCoast{}};
}

TouchRules::Effects TouchRules::movePan(const Touch& touch) {
  if (auto* move = std::get_if<Moving>(&pan_)) return moveBy(std::exchange(move->last, touch), touch);
  if (auto* drag = std::get_if<Dragging>(&pan_)) {
    Touch last = std::exchange(drag->last, touch);
    return relative(drag->surface) ? moveBy(last, touch) : moveTo(touch);
  }
  auto* pan = std::get_if<Scrolling>(&pan_);
  return pan ? scroll(*pan, touch) : Effects();
}

TouchRules::Effects TouchRules::scroll(Scrolling& pan, const Touch& touch) {
  auto at = aim(pan.surface, touch);
  const double dx = touch.x - pan.last.x, dy = touch.y - pan.last.y;
  if (!at || (dx == 0 && dy == 0)) return {};
  ScrollPhase phase = pan.at ? ScrollPhase::changed : ScrollPhase::began;
  pan.at = at;
  pan.last = touch;
  return {Scroll{*at, dx, dy, phase}};
}

TouchRules::Effects TouchRules::endPan(Phase phase, const Touch& touch, std::optional<Velocity> velocity) {
  const Pan pan = std::exchange(pan_, {});
  if (auto* drag = std::get_if<Dragging>(&pan)) {
    grabArmed_ = false;
    auto at = grip(drag->surface, touch);
    return at ? Effects{Pointer{Press::up, Button::left, *at}} : Effects();
  }
  auto* scroll = std::get_if<Scrolling>(&pan);
  if (!scroll || !scroll->at) return {};
  Effects effects = {Scroll{*scroll->at, 0, 0, ScrollPhase::ended}};
  if (phase == Phase::ended && velocity) {
    if (auto momentum = Momentum::of(velocity->x, velocity->y, policy_)) {
      effects.push_back(Coast{*momentum, *scroll->at});
    }
  }
  return effects;
}

TouchRules::Effects TouchRules::hold(Phase phase, Surface surface, const Touch& touch, double now) {
  if (phase != Phase::began) return held_ ? padHold(phase, touch) : loupeHold(phase, touch, now);
  if (crowd_ > 1) return {};
  return relative(surface) ? padHold(phase, touch) : loupeHold(phase, touch, now);
}

/// Holds the button down where the drawn pointer is.
TouchRules::Effects TouchRules::padHold(Phase phase, const Touch& touch) {
  if (phase == Phase::moved) return held_ ? moveBy(*std::exchange(held_, touch), touch) : Effects();
  const auto at = pointer_.at();
  if (phase != Phase::began) {
    held_.reset();
    return at ? Effects{Pointer{Press::up, Button::left, *at}} : Effects();
  }
  if (!at) return {};
  held_ = touch;
  ownInput();
  return {StopCoast{}, Pointer{Press::firstDown, Button::left, *at}, Feel::held};
}

TouchRules::Effects TouchRules::loupeHold(Phase phase, const Touch& touch, double now) {
  if (phase == Phase::began) {
    auto at = inside(touch);
    if (!at) return {};
    loupe_.emplace(*at, now, policy_);
    ownInput();
    return {StopCoast{}};
  }
  if (!loupe_) return {};
  if (phase == Phase::moved) return sent(loupe_->moved(clamped(touch), now));
  const LoupePress loupe = *std::exchange(loupe_, std::nullopt);
  if (phase == Phase::ended) return sent(LoupePress(loupe).lifted());
  return loupe.grabbed() ? Effects{Pointer{Press::up, Button::left, loupe.at()}} : Effects();
}

TouchRules::Effects TouchRules::holdTick(double now) {
  if (!loupe_) return {};
  std::vector<LoupePress::Send> sends = loupe_->tick(now);
  Effects effects;
  if (!sends.empty()) effects.push_back(Feel::held);
  append(effects, sent(sends));
  return effects;
}

TouchRules::Effects TouchRules::sent(const std::vector<LoupePress::Send>& sends) {
  Effects effects;
  for (const LoupePress::Send& each : sends) {
    constexpr Press presses[] = {Press::down, Press::move, Press::up};
    effects.push_back(Pointer{presses[static_cast<size_t>(each.kind)], Button::left, each.at});
    pointer_.moved(each.at);
  }
  return effects;
}

bool TouchRules::quickPressMayBegin(double now) const {
  return mode_ == Mode::direct && now - lastTapAt_ <= policy_.quickDragWindow;
}

TouchRules::Effects TouchRules::quickPress(Phase phase, const Touch& touch, double now) {
  if (phase == Phase::began) {
    lastTapAt_ = -std::numeric_limits<double>::infinity();
    auto at = inside(touch);
    if (crowd_ > 1 || !at) return {};
    quick_ = {*at, touch, now, false};
    ownInput();
    return {StopCoast{}};
  }
  if (!quick_) return {};
  if (phase == Phase::moved) {
    if (quick_->dragging) return moveTo(touch);
    const Touch& from = quick_->touch;
    bool far = std::hypot(touch.pointsX - from.pointsX, touch.pointsY - from.pointsY) > policy_.quickDragSlop;
    if (!far || now - quick_->since < policy_.fingerSettle) return {};
    quick_->dragging = true;
    Effects effects = {Pointer{Press::firstDown, Button::left, quick_->start}, Feel::held};
    append(effects, moveTo(touch));
    return effects;
  }
  const QuickPress quick = *std::exchange(quick_, std::nullopt);
  if (phase == Phase::ended) {
    if (!quick.dragging) return click(Button::left, quick.start);
    return {Pointer{Press::up, Button::left, clamped(touch)}};
  }
  return quick.dragging && pointer_.at() ? Effects{Pointer{Press::up, Button::left, *pointer_.at()}} : Effects();
}

TouchRules::Effects TouchRules::fingers(int count) {
  onGlass_ = count;
  swipeFrom_.reset();
  if (count == 0) {
    swiped_ = false;
    crowd_ = 0;
  }
  if (count <= crowd_) return {};
  crowd_ = count;
  return count > 1 ? crowded(count) : Effects();
}

/// Another finger ends what one finger began; two go on scrolling.
TouchRules::Effects TouchRules::crowded(int count) {
  Effects effects;
  auto letGo = [&](std::optional<Point> at) {
    if (at) effects.push_back(Pointer{Press::up, Button::left, *at});
  };
  if (auto loupe = std::exchange(loupe_, std::nullopt); loupe && loupe->grabbed()) letGo(loupe->at());
  if (auto quick = std::exchange(quick_, std::nullopt); quick && quick->dragging) letGo(pointer_.at());
  if (held_ && pointer_.at()) {
    held_.reset();
    letGo(pointer_.at());
  }
  const bool isForDesktop = count >= policy_.desktopFingers;
  if (auto* drag = std::get_if<Dragging>(&pan_)) {
    letGo(grip(drag->surface, drag->last));
    pan_ = {};
  } else if (isForDesktop) {
    auto* scroll = std::get_if<Scrolling>(&pan_);
    if (scroll && scroll->at) effects.push_back(Scroll{*scroll->at, 0, 0, ScrollPhase::ended});
    pan_ = {};
  }
  return effects;
}

TouchRules::Effects TouchRules::fingersAt(double x, double y) {
  if (onGlass_ < policy_.desktopFingers || swiped_) return {};
  if (!swipeFrom_) {
    swipeFrom_ = {x, y};
    return {};
  }
  const double dx = x - swipeFrom_->x, dy = y - swipeFrom_->y;
  if (std::max(std::abs(dx), std::abs(dy)) < policy_.desktopSwipeDistance) return {};
  swiped_ = true;
  using enum DesktopGestures::Gesture;
  return desktop(std::abs(dx) > std::abs(dy) ? (dx < 0 ? swipeLeft : swipeRight) : (dy < 0 ? swipeUp : swipeDown));
}

TouchRules::Effects TouchRules::desktop(DesktopGestures::Gesture gesture) {
  return {Action{Action::Desktop{desktop_.action(gesture)}}};
}

TouchRules::Effects TouchRules::text(const std::string& text) {
  ownInput();
  return {StopCoast{}, Action{Action::Type{text}}};
}

TouchRules::Effects TouchRules::key() {
  ownInput();
  return {StopCoast{}};
}

}  // namespace PlimCore
