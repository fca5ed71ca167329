#include "PlimHost/Input/InputPoster.h"

#include <algorithm>

#include "PlimHost/Input/DesktopShortcuts.h"
#include "PlimHost/Input/KeyCodes.h"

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

constexpr auto must = InputError::unless;

}  // namespace

void InputError::unless(bool taken) {
  if (!taken) throw InputError("could not make an input event (is Accessibility allowed for plim?)");
}

void InputPoster::perform(const Action& action) {
  if (auto* it = action.as<Action::Click>()) return click(*it);
  if (auto* it = action.as<Action::Hover>()) return must(input_.move(pointOf(it->at)));
  if (auto* it = action.as<Action::Scroll>()) {
    return must(input_.scroll(pointOf(it->at), it->dx, it->dy, Desktop::Input::Scroll::whole));
  }
  if (auto* it = action.as<Action::Drag>()) return drag(*it);
  if (auto* it = action.as<Action::Type>()) return type(it->text);
  if (auto* it = action.as<Action::Key>()) return press(it->combo);
  if (auto* it = action.as<Action::Desktop>()) return show(it->action);
  throw InputError(std::string(Base::textOf(action.name())) + " is not an input action");
}

void InputPoster::type(std::string_view text) { must(input_.type(text)); }

void InputPoster::press(const PlimCore::KeyCombo& combo) {
  std::optional<uint16_t> code = KeyCodes::code(combo.key);
  if (!code) throw InputError("unknown key \"" + combo.key + "\"; a key is " + KeyCodes::names());
  uint64_t modifiers = KeyCodes::modifiers(combo.modifiers);
  must(input_.key(*code, true, modifiers));
  must(input_.key(*code, false, modifiers));
  input_.settle();
}

void InputPoster::click(const Action::Click& click) {
  Desktop::Point at = pointOf(click.at);
  Desktop::Button button = buttonOf(click.button);
  for (int count = 1; count <= std::max<int64_t>(click.count, 1); count++) {
    must(input_.button(at, button, true, count));
    must(input_.button(at, button, false, count));
  }
}

void InputPoster::drag(const Action::Drag& drag) {
  Desktop::Point from = pointOf(drag.from), to = pointOf(drag.to);
  must(input_.button(from, Desktop::Button::left, true, 1));
  int64_t steps = std::max<int64_t>(policy_.dragSteps, 1);
  bool moved = true;
  for (int64_t i = 1; i <= steps && moved; i++) {
    double part = static_cast<double>(i) / static_cast<double>(steps);
    moved = input_.move({from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part});
  }
  must(input_.button(to, Desktop::Button::left, false, 1) && moved);
}

void InputPoster::show(PlimCore::DesktopAction action) {
  std::optional<Desktop::HotKey> key = DesktopShortcuts::shortcutFor(action, input_.hotKeys());
  if (!key) {
    throw InputError("this desktop has no such view: " + std::string(Base::textOf(action)));
  }
  must(input_.key(key->keyCode, true, key->modifiers));
  must(input_.key(key->keyCode, false, 0));
}

}  // namespace plim_host
