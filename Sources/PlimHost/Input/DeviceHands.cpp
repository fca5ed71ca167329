#include "PlimHost/Input/DeviceHands.h"

#include <algorithm>
#include <cmath>

#include "Desktop/Input/OwnPresses.h"
#include "PlimCore/Remote/Viewport.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Input/KeyCodes.h"

namespace plim_host {

using PlimProtocol::PointerEvent;

namespace {

constexpr auto check = InputError::unless;
constexpr uint16_t firstModifier = 224;  // the USB numbers of all others are smaller

/// The modifiers that count for a key; the modifier keys themselves are pressed as they are.
uint64_t bitsOf(const PlimCore::HeldKeys::Stroke& stroke) {
  if (stroke.usage >= firstModifier) return 0;
  const PlimCore::HeldKeys::Modifiers& held = stroke.modifiers;
  return (held.control ? Desktop::Modifier::control : 0) | (held.shift ? Desktop::Modifier::shift : 0) |
         (held.option ? Desktop::Modifier::option : 0) | (held.command ? Desktop::Modifier::command : 0);
}

}  // namespace

void DeviceHands::setArea(const Desktop::Rectangle& area) {
  Base::Monitor::Hold hold(monitor_);
  area_ = area;
}

void DeviceHands::setDisplays(std::vector<PlimCore::AXNode::Rect> displays) {
  Base::Monitor::Hold hold(monitor_);
  displays_ = std::move(displays);
}

std::optional<Desktop::Point> DeviceHands::placeOf(float x, float y) const {
  Base::Monitor::Hold hold(monitor_);
  if (area_.empty()) return std::nullopt;
  // The edge of the picture is its last point: behind it another monitor or window may begin.
  auto [left, top] = PlimCore::PadReach::onDisplay(area_.x + std::min(area_.width * x, area_.width - 1),
                                                   area_.y + std::min(area_.height * y, area_.height - 1), displays_);
  return Desktop::Point{left, top};
}

void DeviceHands::pointer(const PointerEvent& event) {
  const std::optional<Desktop::Point> place = placeOf(event.x, event.y);
  if (!place) return;
  const Desktop::Point at = *place;
  const auto button = static_cast<Desktop::Button>(event.button);
  if (event.phase == PointerEvent::Phase::move) {
    {
      Base::Monitor::Hold hold(monitor_);
      drags_ = drags_ || (!held_.empty() && lastPress_ && lastPress_->at != at);
    }
    return check(input_.move(at));
  }
  const bool down = event.phase != PointerEvent::Phase::up;
  int64_t count = 1;
  {
    Base::Monitor::Hold hold(monitor_);
    if (!down && held_.erase(button) == 0) return;
    drags_ = false;
    if (down) {
      const double now = clock_.now();
      const bool begins = event.phase == PointerEvent::Phase::firstDown;
      count = clicks_.down(at.x, at.y, now, begins);
      // A finger never meets one point twice. Which of its quick taps belong together programs tell by themselves, as
      // for a mouse, so that none has to wait.
      if (!begins && lastPress_ && now - lastPress_->time < quick_) count = std::max<int64_t>(count, 2);
      held_.insert(button);
      lastPress_ = {at, now};
    } else {
      count = clicks_.current().value_or(1);
    }
  }
  const auto theirs = Desktop::OwnPresses::forPerson.with(true);
  check(input_.button(at, button, down, static_cast<int>(count)));
}

void DeviceHands::scroll(const PlimProtocol::ScrollEvent& event) {
  const std::optional<Desktop::Point> at = placeOf(event.x, event.y);
  if (!at || (event.dx == 0 && event.dy == 0)) return;
  auto how = Desktop::Input::Scroll::part;
  Desktop::Rectangle area;
  {
    Base::Monitor::Hold hold(monitor_);
    area = area_;
    if (event.phase == PlimProtocol::ScrollEvent::Phase::wheel) {
      // A single turn of a wheel always moves something; of many small ones each moves its share.
      constexpr double pause = 0.3;
      const double now = clock_.now();
      if (now - std::exchange(lastWheel_, now) > pause) how = Desktop::Input::Scroll::whole;
    }
  }
  // A finger that goes down pulls what lies above into the picture.
  check(input_.scroll(at, -area.width * event.dx, -area.height * event.dy, how));
}

PlimCore::HandUse DeviceHands::useOf(const PlimProtocol::KeyEvent& event) const {
  constexpr uint16_t enter = 0x28, firstFunction = 0x3A, lastFunction = 0x45, modifiers = 0xE0;
  const bool isFunction = event.usage >= firstFunction && event.usage <= lastFunction;
  Base::Monitor::Hold hold(monitor_);
  if (isFunction || event.usage >= modifiers || keys_.modifiers().makeShortcuts()) return PlimCore::HandUse::picks;
  return event.usage == enter ? PlimCore::HandUse::confirms : PlimCore::HandUse::writes;
}

void DeviceHands::key(const PlimProtocol::KeyEvent& event) {
  if (const std::optional<char> digit = KeyCodes::digitOfUsage(event.usage)) {
    if (event.down) check(input_.type({&*digit, 1}));
    return;
  }
  auto code = KeyCodes::codeOfUsage(event.usage);
  if (!code) return;
  std::optional<PlimCore::HeldKeys::Stroke> stroke;
  {
    Base::Monitor::Hold hold(monitor_);
    stroke = keys_.key(event.usage, event.down);
  }
  const auto theirs = Desktop::OwnPresses::forPerson.with(true);
  if (stroke) check(input_.key(*code, stroke->down, bitsOf(*stroke)));
}

void DeviceHands::letGoOfPointer() {
  std::set<Desktop::Button> held;
  {
    Base::Monitor::Hold hold(monitor_);
    held.swap(held_);
  }
  for (Desktop::Button each : held) input_.button(input_.pointer().value_or(Desktop::Point()), each, false, 1);
}

void DeviceHands::clientLeft() {
  bool drags;
  {
    Base::Monitor::Hold hold(monitor_);
    drags = !held_.empty() && drags_;
  }
  // Without a drag it would close a dialog.
  if (const auto escape = drags ? KeyCodes::code("escape") : std::nullopt) {
    for (bool down : {true, false}) input_.key(*escape, down, 0);
    input_.settle();
  }
  letGoOfPointer();
  std::vector<PlimCore::HeldKeys::Stroke> strokes;
  {
    Base::Monitor::Hold hold(monitor_);
    strokes = keys_.releaseAll();
  }
  release(strokes);
}

bool DeviceHands::holdsKeys() const {
  Base::Monitor::Hold hold(monitor_);
  return !keys_.down().empty() && *keys_.down().begin() < firstModifier;
}

void DeviceHands::letGoOfKeys() {
  std::vector<PlimCore::HeldKeys::Stroke> strokes;
  {
    Base::Monitor::Hold hold(monitor_);
    for (uint16_t usage : std::set(keys_.down())) {
      if (usage < firstModifier) strokes.push_back(*keys_.key(usage, false));
    }
  }
  release(strokes);
}

void DeviceHands::release(const std::vector<PlimCore::HeldKeys::Stroke>& strokes) {
  for (const PlimCore::HeldKeys::Stroke& each : strokes) {
    if (auto code = KeyCodes::codeOfUsage(each.usage)) input_.key(*code, false, bitsOf(each));
  }
}

std::optional<DeviceHands::LastPress> DeviceHands::lastPress() const {
  Base::Monitor::Hold hold(monitor_);
  return lastPress_ ? std::optional(LastPress{lastPress_->at, clock_.now() - lastPress_->time}) : std::nullopt;
}

}  // namespace plim_host
