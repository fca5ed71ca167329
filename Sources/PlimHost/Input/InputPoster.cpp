#include "PlimHost/Input/InputPoster.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Base/Time/Clock.h"
#include "PlimHost/Input/DesktopShortcuts.h"
#include "PlimHost/Input/KeyCodes.h"
#include "PlimHost/Input/KeyboardOwner.h"

namespace plim_host {
namespace {

using PlimCore::Action;

Desktop::Point pointOf(const PlimCore::Target& target) {
  if (target.element()) throw InputError("element " + target.element()->id + " needs the accessibility reader");
  return {target.point()->x, target.point()->y};
}

Desktop::Button buttonOf(PlimCore::MouseButton button) {
  switch (button) {
    case PlimCore::MouseButton::right:
      return Desktop::Button::right;
    case PlimCore::MouseButton::middle:
      return Desktop::Button::middle;
    default:
      return Desktop::Button::left;
  }
}

/// The digit or sign that the keys write, wherever the person's keyboard has it; missing for other keys.
std::optional<std::string> signOf(const PlimCore::KeyCombo& combo) {
  for (char each = '!'; each <= '~'; each++) {
    std::string sign(1, each);
    const bool isLetter = Base::isLetter(static_cast<unsigned char>(each));
    if (!isLetter && PlimCore::KeyCombo{sign, {}}.spelled() == combo.spelled()) return sign;
  }
  return std::nullopt;
}

constexpr auto must = InputError::unless;

/// The pointer stands still for a moment after a press, until the window manager has dealt with that.
bool isAt(Desktop::Input& input, Desktop::Point place) {
  constexpr double patience = 0.5, step = 0.005;
  return Base::within(patience, step, [&] {
    const std::optional<Desktop::Point> now = input.pointer();
    return !now || (std::abs(now->x - place.x) < 2 && std::abs(now->y - place.y) < 2);
  });
}

/// For what the pointer does at a place.
void mustAt(Desktop::Input& input, Desktop::Point place, bool taken) {
  if (!taken && !isAt(input, place)) throw InputError::outOfReach(place);
  must(taken);
}

}  // namespace

void InputError::unless(bool taken) {
  if (!taken) throw InputError("could not make an input event (is Accessibility allowed for plim?)");
}

InputError InputError::outOfReach(Desktop::Point place) {
  return InputError(
      fmt::format("the pointer does not get to {:.0f}, {:.0f}: no monitor shows that place. Nothing was pressed there",
                  place.x, place.y));
}

void InputPoster::ask() const {
  if (owner_) owner_->check();
}

void InputPoster::perform(const Action& action) {
  if (auto* it = action.as<Action::Click>()) return click(*it);
  if (auto* it = action.as<Action::Hover>()) {
    const Desktop::Point at = pointOf(it->at);
    ask();
    return mustAt(input_, at, input_.move(at) && isAt(input_, at));
  }
  if (auto* it = action.as<Action::Scroll>()) {
    const Desktop::Point at = pointOf(it->at);
    ask();
    return mustAt(input_, at, input_.scroll(at, it->dx, it->dy, Desktop::Input::Scroll::whole));
  }
  if (auto* it = action.as<Action::Drag>()) return drag(*it);
  if (auto* it = action.as<Action::Type>()) return type(it->text);
  if (auto* it = action.as<Action::Key>()) return press(it->combo);
  if (auto* it = action.as<Action::Desktop>()) return show(it->action);
  throw InputError(std::string(Base::textOf(action.name())) + " is not an input action");
}

/// `send` gets where the keys may go, and answers whether they went there. The keyboard can go elsewhere until then:
/// all is looked at again, and an agent whose window has it no more learns that.
template <class Send>
void InputPoster::sendKeys(Send send) {
  constexpr int tries = 5;
  for (int i = 0; i < tries; i++) {
    if (send(owner_ ? owner_->checkKeys() : std::nullopt)) return;
  }
  must(false);
}

void InputPoster::type(std::string_view text) {
  while (!text.empty()) {
    sendKeys([&](const std::optional<Desktop::Keyboard>& there) {
      if (!there) must(input_.type(text) || Base::currentStop().stop_requested());
      const size_t sent = there ? input_.typeAt(*there, text) : text.size();
      if (const KeyboardOwner::Aim* meant = KeyboardOwner::aim.get()) {
        meant->course->typed += static_cast<int>(Base::characters(text.substr(0, sent)));
      }
      text.remove_prefix(sent);
      return sent > 0;
    });
  }
}

void InputPoster::press(const PlimCore::KeyCombo& combo) {
  std::optional<uint16_t> code = KeyCodes::code(combo.key);
  if (!code) throw InputError("unknown key \"" + combo.key + "\"; a key is " + KeyCodes::names());
  uint64_t modifiers = KeyCodes::modifiers(combo.modifiers);
  // Which of them take Shift differs from layout to layout.
  const std::optional<std::string> sign = signOf(combo);
  sendKeys([&](const std::optional<Desktop::Keyboard>& there) {
    if (there) return sign ? input_.typeAt(*there, *sign) > 0 : input_.keyAt(*there, *code, modifiers);
    must(sign ? input_.type(*sign) : input_.key(*code, true, modifiers));
    return true;
  });
  if (!sign) must(input_.key(*code, false, modifiers));
  input_.settle();
}

void InputPoster::click(const Action::Click& click) {
  Desktop::Point at = pointOf(click.at);
  Desktop::Button button = buttonOf(click.button);
  ask();
  for (int count = 1; count <= std::max<int64_t>(click.count, 1); count++) {
    mustAt(input_, at, input_.button(at, button, true, count));
    must(input_.button(at, button, false, count));
  }
  input_.settle();
}

/// What carries files takes its time: the program has to begin with it, and what it is dropped on to say that it takes
/// it.
void InputPoster::drag(const Action::Drag& drag) {
  constexpr double between = 0.01, beforeDrop = 0.15;  // seconds
  Desktop::Point from = pointOf(drag.from), to = pointOf(drag.to);
  ask();
  mustAt(input_, from, input_.button(from, Desktop::Button::left, true, 1));
  int64_t steps = std::max<int64_t>(policy_.dragSteps, 1);
  bool moved = true;
  for (int64_t i = 1; i <= steps && moved; i++) {
    double part = static_cast<double>(i) / static_cast<double>(steps);
    moved = input_.move({from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part});
    Base::pause(Base::monotonicClock(), i < steps ? between : beforeDrop);
  }
  // What is carried goes back where it was.
  const bool arrived = !moved || isAt(input_, to);
  must(input_.button(arrived ? to : from, Desktop::Button::left, false, 1) && moved);
  if (!arrived) throw InputError::outOfReach(to);
  input_.settle();
}

void InputPoster::show(PlimCore::DesktopAction action) {
  std::optional<Desktop::HotKey> key = DesktopShortcuts::shortcutFor(action, input_.hotKeys());
  if (!key) {
    throw InputError("this desktop has no such view: " + std::string(Base::textOf(action)));
  }
  ask();
  must(input_.key(key->keyCode, true, key->modifiers));
  must(input_.key(key->keyCode, false, 0));
}

}  // namespace plim_host
