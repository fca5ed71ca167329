#include "PlimHost/Actions/ElementHands.h"

#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Actions/TextGuard.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Input/KeyboardOwner.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/KeyFocus.h"
#include "PlimHost/Reader/QuietActs.h"
#include "PlimHost/Windows/KeyboardWatch.h"

namespace plim_host {

using PlimCore::Action;
using PlimCore::StepResult;
using PlimCore::Target;

void ElementHands::drag(const Action::Drag& drag) {
  pointFor(drag.from);  // what is out of sight comes into view, and may move the rest
  services_.reader.forgetPlaces();
  Target to = pointFor(drag.to), from = pointFor(drag.from);
  guard_.checkDrag(from);
  services_.input.perform({Action::Drag{from, to}});
}

/// Turns the wheel over an element's list until it is in sight. What does not get there is refused later.
void ElementHands::bringIntoSight(const std::string& element) {
  constexpr int turns = 60;
  std::optional<Desktop::Point> last;
  for (int i = 0; i < turns; i++) {
    const std::optional<Away> away = scrolledAway(services_.reader, element);
    const auto rest = away ? std::optional(Desktop::Point{away->dx, away->dy}) : std::nullopt;
    if (!away || rest == last) return;
    last = rest;
    services_.input.perform({Action::Scroll{{Target::Point{away->at.x, away->at.y}}, away->dx, away->dy}});
    Base::pause(Base::monotonicClock(), services_.policy.agentSettleStep);
    services_.reader.forgetPlaces();
  }
}

Target ElementHands::pointFor(const Target& target) {
  if (!target.element()) return target;
  bringIntoSight(target.element()->id);
  return reach(target.element()->id, center(services_.reader, target.element()->id));
}

/// Some programs know where things are in a new window only once the pointer has moved in it.
Target ElementHands::reach(const std::string& element, Desktop::Point middle) {
  services_.input.perform({Action::Hover{{Target::Point{middle.x, middle.y}}}});
  Base::pause(Base::monotonicClock(), services_.policy.agentSettleStep);
  services_.reader.forgetPlaces();
  middle = center(services_.reader, element);
  return {Target::Point{middle.x, middle.y}};
}

void ElementHands::press(const std::string& id, const std::function<bool()>& press) {
  const std::optional<pid_t> behind = buttonBehind(services_.reader, id);
  const std::vector<Desktop::Window> before = behind ? services_.windows.openMenus() : std::vector<Desktop::Window>();
  if (press() && behind && services_.owner.closesNewMenu(*behind, before)) throw PlimCore::OpensBehind(id);
}

void ElementHands::click(const Action::Click& click) {
  if (!click.at.element()) return services_.input.perform({click});
  const std::string& id = click.at.element()->id;
  bringIntoSight(id);
  // A click beside an open list only closes it.
  const bool isOpen = !services_.windows.openMenus().empty();
  std::optional<Desktop::Point> point = isOpen ? std::nullopt : buttonToClick(services_.reader, id);
  if (!point) press(id, [&] { return !(point = plim_host::click(services_.reader, id, click.button, click.count)); });
  if (!point) return;
  const bool isPlain = click.button == PlimCore::MouseButton::left && click.count == 1;
  if (isPlain && !isOpen && clickByKeys(services_.reader, id, keysTo(id))) return;
  logLine("ax: " + id + " not pressed; clicking its center");
  services_.input.perform({Action::Click{reach(id, *point), click.button, click.count}});
}

std::function<void(const char* key)> ElementHands::keysTo(const std::string& element) {
  const std::string app = services_.reader.owner(services_.reader.live(element, AXReader::Place::any).element).id;
  return [this, app](const char* key) {
    const auto bound = KeyboardOwner::aim.with({app});
    services_.input.press({key, {}});
  };
}

bool ElementHands::pickChoice(const Action::SetValue& set) {
  const std::optional<Desktop::Point> place = openChoice(services_.reader, set.element, set.value);
  if (!place) return false;
  services_.input.perform({Action::Click{{Target::Point{place->x, place->y}}, PlimCore::MouseButton::left, 1}});
  return Base::within(services_.policy.typeInsertWait, services_.policy.typeKeyPoll,
                      [&] { return hasChoice(services_.reader, set.element, set.value); });
}

bool ElementHands::typeChoice(const Action::SetValue& set) {
  const std::optional<ChoiceKeys> keys = focusChoice(services_.reader, set.element, set.value);
  if (!keys) return false;
  auto isTaken = [&] {
    return Base::within(services_.policy.typeInsertWait, services_.policy.typeKeyPoll,
                        [&] { return hasChoice(services_.reader, set.element, set.value); });
  };
  if (keys->takesLetters) {
    type_(set.value, keys->app);
    if (isTaken()) return true;
  }
  if (keys->down != 0) StepResult::note(&StepResult::typed);
  const KeyboardOwner::Aim aim{keys->app};
  const auto bound = KeyboardOwner::aim.with(aim);
  const auto press = [&](int64_t down) {
    for (int64_t i = 0; i < std::abs(down); i++, aim.course->typed++) {
      services_.input.press({down > 0 ? "down" : "up", {}});
    }
    return isTaken();
  };
  if (press(keys->down)) return true;
  // The first key may have opened the list, which return closes again.
  const std::optional<ChoiceKeys> left = focusChoice(services_.reader, set.element, set.value);
  if (!left || std::abs(left->down) != 1 || !press(left->down)) return false;
  services_.input.press({"return", {}});
  return isTaken();
}

void ElementHands::setValue(const Action::SetValue& set) {
  const uint32_t before = services_.windows.active().value_or(Desktop::Window()).number;
  setValue(set, services_.keyboard.isPersons(before));
  services_.keyboard.giveBack(before);
}

void ElementHands::setValue(const Action::SetValue& set, bool staysBehind) {
  std::optional<TypedField> field = focusTypedField(services_.reader, set.element, set.value);
  if (!field) {
    const auto place = fieldToClick(services_.reader, set.element);
    if (place && !focusByKeys(services_.reader, set.element, keysTo(set.element))) {
      services_.input.perform({Action::Click{reach(set.element, *place), PlimCore::MouseButton::left, 1}});
    }
    try {
      return plim_host::setValue(services_.reader, set.element, set.value, staysBehind);
    } catch (const ChoiceNotTaken&) {
      if (pickChoice(set) || typeChoice(set)) return;
      throw;
    }
  }
  const auto bound = KeyboardOwner::aim.with({field->app});
  if (!field->selected) services_.input.perform({Action::Key{{"a", {"cmd"}}}});
  if (set.value.empty()) return services_.input.perform({Action::Key{{"delete", {}}}});
  type_(set.value, field->app);
  if (!Base::within(services_.policy.typeInsertWait, services_.policy.typeKeyPoll,
                    [&] { return !isEmpty(services_.reader, set.element); })) {
    throw ActionFailed("the value was typed, but " + set.element +
                       " still holds nothing; it may take no such characters, or none now");
  }
}

}  // namespace plim_host
