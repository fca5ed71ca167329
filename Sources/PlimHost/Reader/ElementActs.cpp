#include "PlimHost/Reader/ElementActs.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Nodes.h"
#include "PlimHost/Reader/Surroundings.h"
#include "PlimHost/Reader/Typing.h"
#include "PlimHost/Windows/ScreenOwner.h"

namespace plim_host {

namespace {

bool isInFront(const AXReader& reader, const Desktop::App& owner) {
  auto front = reader.services().apps.front();
  return front && front->pid && front->pid == owner.pid;
}

void requireFront(const AXReader& reader, const Desktop::App& owner) {
  if (isInFront(reader, owner)) return;
  auto front = reader.services().apps.front();
  std::optional<std::string> actual;
  if (front && !front->id.empty()) actual = front->id;
  throw PlimCore::FocusChanged(owner.id.empty() ? "pid " + std::to_string(owner.pid.value_or(0)) : owner.id, actual, 0);
}

/// Whether something of the process can show there: what was scrolled out of its window has a place too. The icons of
/// the desktop lie in no window.
bool canShowAt(Desktop::Windows& windows, pid_t pid, Desktop::Point point) {
  auto there = [&](const auto& each) { return each.frame.contains(point); };
  std::vector<Desktop::Window> own = windows.windows(true);
  std::erase_if(own, [&](const Desktop::Window& each) { return each.pid != pid; });
  return std::ranges::any_of(windows.displays(), there) && (own.empty() || std::ranges::any_of(own, there));
}

/// The part of the frame that the window, the page and the lists around the element let through.
Desktop::Rectangle shownPart(Desktop::Accessibility& accessibility, Desktop::Element element,
                             Desktop::Rectangle frame) {
  constexpr std::string_view cutting[] = {"AXTable", "AXOutline", "AXList", "AXScrollArea", "AXWebArea", "AXWindow"};
  constexpr int mostLevels = 50;
  for (int i = 0; i < mostLevels; i++) {
    std::optional<Desktop::Element> above = accessibility.parent(element).value;
    if (!above) break;
    element = *above;
    Desktop::Properties around = accessibility.read(element);
    const bool cuts = std::ranges::count(cutting, around.role) > 0;
    if (cuts && around.frame && around.frame->meets(frame)) frame = frame.common(*around.frame);
    if (around.role == "AXWindow" || around.code != Desktop::Code::ok) break;
  }
  return frame;
}

/// Where a person would click it.
Desktop::Point uncoveredCenter(AXReader& reader, const AXReader::Live& live, const std::string& id) {
  Desktop::App owner = reader.owner(live.element);
  requireFront(reader, owner);
  Desktop::Windows& windows = reader.services().windows;
  // What is scrolled out of sight may have a place all the same, where something else lies.
  const bool shows = reader.accessibility().reveal(live.element) == Desktop::Code::ok;
  Desktop::Properties now = reader.accessibility().read(live.element);
  if (now.code == Desktop::Code::noAnswer) {
    throw AXFailure::refused("where " + id + " is", now.code);
  }
  if (!shows || !now.frame || now.frame->empty()) throw AXFailure::noFrame(id);
  const Desktop::Rectangle part = shownPart(reader.accessibility(), live.element, *now.frame);
  Desktop::Point point = part.center();
  // A box to tick may be far wider with its words than what takes the click.
  const bool isSwitch = (now.role == "AXCheckBox" || now.role == "AXRadioButton") && !now.title.empty();
  if (isSwitch) point.x = part.x + std::min(part.width, part.height) / 2;
  if (!canShowAt(windows, owner.pid.value_or(0), point)) throw AXFailure::noFrame(id);
  ScreenOwner(windows, reader.services().apps).checkUncovered(point, owner.pid.value_or(0), id);
  return point;
}

}  // namespace

std::optional<Desktop::Element> activeApplication(AXReader& reader, const Desktop::Element& element) {
  const Desktop::App owner = reader.owner(element);
  const auto application = isInFront(reader, owner) ? reader.application(owner) : std::nullopt;
  const auto window = application ? reader.accessibility().focusedWindow(*application).value : std::nullopt;
  return window && reader.accessibility().windowAround(element) == *window ? application : std::nullopt;
}

namespace {

/// Missing where a pointer does not reach it.
std::optional<Desktop::Point> placeOf(AXReader& reader, const AXReader::Live& live, const std::string& id) {
  try {
    return uncoveredCenter(reader, live, id);
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;
  }
}

}  // namespace

std::optional<Away> scrolledAway(AXReader& reader, const std::string& id) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::optional<Desktop::Element> element = reader.element(id);
  const std::string role = element ? accessibility.readContents(*element).role : "";
  if (role != "AXRow" && role != "AXCell") return std::nullopt;  // whoever acts on it learns what it is now
  const AXReader::Live live = reader.live(id);
  const Desktop::Properties it = accessibility.read(live.element);
  if (!it.frame) return std::nullopt;
  const std::optional<Desktop::Element> list = enclosing(reader, live.element, {"AXTable", "AXOutline", "AXList"});
  const auto around = list ? accessibility.read(*list).frame : std::nullopt;
  const Desktop::Point middle = it.frame->center();
  if (!around || around->contains(middle)) return std::nullopt;
  if (accessibility.reveal(live.element) == Desktop::Code::ok) return std::nullopt;
  const Desktop::App owner = reader.owner(live.element);
  requireFront(reader, owner);
  ScreenOwner(reader.services().windows, reader.services().apps)
      .checkUncovered(around->center(), owner.pid.value_or(0), id);
  auto beyond = [](double place, double from, double to) { return place < from || place >= to; };
  return Away{around->center(), beyond(middle.x, around->x, around->right()) ? middle.x - around->center().x : 0,
              beyond(middle.y, around->y, around->bottom()) ? middle.y - around->center().y : 0};
}

std::optional<Desktop::Point> click(AXReader& reader, const std::string& id, PlimCore::MouseButton button,
                                    int64_t count) {
  AXReader::Live live = reader.live(id);
  const bool plain = button == PlimCore::MouseButton::left && count == 1;
  const bool isHeard =
      !reader.accessibility().mayGoUnheard(live.element) || !isInFront(reader, reader.owner(live.element));
  if (plain && isHeard && reader.perform("AXPress", live.element, id)) return std::nullopt;
  // What is scrolled out of sight has no place in GTK 3, and some forms do not scroll to what gets the keyboard.
  const Desktop::Properties now = reader.accessibility().read(live.element);
  const bool wantsKeyboard = plain && !now.frame && PlimCore::PersonPrompt::isField(now.role);
  if (wantsKeyboard && reader.accessibility().setFocused(live.element) == Desktop::Code::ok) return std::nullopt;
  return uncoveredCenter(reader, live, id);
}

Desktop::Point center(AXReader& reader, const std::string& id) { return uncoveredCenter(reader, reader.live(id), id); }

bool canPress(AXReader& reader, const Desktop::Element& element) {
  return std::ranges::count(reader.accessibility().actions(element), "AXPress") > 0;
}

namespace {

/// The element with that id, or the one that has the keyboard.
Desktop::Element fieldFor(AXReader& reader, const std::string& id) {
  if (id != PlimCore::ElementID::focused) return reader.live(id, AXReader::Place::any).element;
  Desktop::Element element = reader.focusedElement();
  Desktop::App owner = reader.owner(element);
  ScreenOwner::checkHandsOff(owner, reader.policy());
  return element;
}

/// What has the keyboard once that is where it was sent; missing when it does not come there. A browser that is busy
/// takes its time.
template <class IsThere>
std::optional<Desktop::Element> awaitFocus(AXReader& reader, const Desktop::App& owner, IsThere isThere) {
  const auto application = reader.application(owner);
  std::optional<Desktop::Element> focused;
  const bool came = application && Base::within(4 * reader.policy().agentSettleMax, reader.policy().typeKeyPoll, [&] {
                      focused = reader.accessibility().focused(*application).value;
                      return focused && isThere(*focused);
                    });
  return came ? focused : std::nullopt;
}

}  // namespace

/// Pages may have other plans for the key that selects all. A browser selects on a way of its own, which keys that are
/// pressed meanwhile would overtake: it is asked only for what is not so yet, and waited for.
bool selectAll(AXReader& reader, const Desktop::Element& field) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::optional<int64_t> length = accessibility.length(field).value;
  if (!length) return false;
  const Desktop::TextRange all{0, *length};
  const auto isDone = [&] { return *length == 0 || accessibility.selection(field).value == all; };
  return isDone() || (accessibility.select(field, all) == Desktop::Code::ok &&
                      Base::within(reader.policy().typeInsertWait, reader.policy().typeKeyPoll, isDone));
}

std::optional<TypedField> focusTypedField(AXReader& reader, const std::string& id, const std::string& value) {
  Desktop::Element element = fieldFor(reader, id);
  Desktop::Accessibility& accessibility = reader.accessibility();
  Desktop::Properties now = accessibility.read(element);
  const std::string& role = now.ownRole();
  const bool line = role == "AXTextField" || role == "AXSecureTextField" || role == "AXComboBox";
  const bool fits =
      value.find('\t') == value.npos && (role == "AXTextArea" || (line && value.find('\n') == value.npos));
  if (!fits || !now.enabled.value_or(false)) return std::nullopt;
  if (accessibility.canSetValue(element) && !wantsKeys(reader, element, value)) return std::nullopt;
  Desktop::App owner = reader.owner(element);
  requireFront(reader, owner);
  const bool focused = accessibility.setFocused(element) == Desktop::Code::ok &&
                       awaitFocus(reader, owner, [&](const Desktop::Element& each) { return each == element; });
  if (!focused) return std::nullopt;
  return TypedField{owner.id, selectAll(reader, element)};
}

bool hasChoice(AXReader& reader, const std::string& id, const std::string& value) {
  const Desktop::Element button = fieldFor(reader, id);
  const std::optional<std::string> now = reader.accessibility().readContents(button).value;
  if (now) return Base::sameIgnoringCase(*now, Base::trimmed(value));
  // In GTK 4 a text inside shows it.
  const std::vector<Desktop::Tree::Node> inside = reader.accessibility().walk({button}, {}).nodes;
  return std::ranges::any_of(inside, [&](const Desktop::Tree::Node& each) {
    return each.properties.role == "AXStaticText" &&
           Base::sameIgnoringCase(each.properties.label(), Base::trimmed(value));
  });
}

namespace {

/// What a pop-up button offers, open or not. Toolkits hang it under a menu or list without a name.
std::vector<Desktop::MenuItem> choicesOf(Desktop::Accessibility& accessibility, const Desktop::Element& button) {
  std::vector<Desktop::MenuItem> items = accessibility.menuItems(button).value;
  auto hasName = [](const Desktop::MenuItem& each) { return !each.title.empty(); };
  while (!items.empty() && std::ranges::none_of(items, hasName)) {
    items = accessibility.menuItems(items[0].element).value;
  }
  return items;
}

/// What opens the list of a pop-up button: in GTK 4 a button in it, in Java the whole.
std::optional<Desktop::Element> openerOf(Desktop::Accessibility& accessibility, const Desktop::Element& button) {
  const std::vector<Desktop::MenuItem> choices = choicesOf(accessibility, button);
  if (!choices.empty() && accessibility.mayGoUnheard(choices.front().element)) return button;
  const std::vector<Desktop::Tree::Node> inside = accessibility.walk({button}, {.levels = 2}).nodes;
  const auto opener = std::ranges::find(inside, "AXButton", [](const auto& each) { return each.properties.role; });
  return opener == inside.end() ? std::nullopt : std::optional(opener->element);
}

}  // namespace

std::optional<Desktop::Point> openChoice(AXReader& reader, const std::string& id, const std::string& value) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  const Desktop::Element button = fieldFor(reader, id);
  requireFront(reader, reader.owner(button));
  // What stands behind the list's own line are its rows.
  auto texts = [&] {
    std::vector<Desktop::Tree::Node> nodes = accessibility.walk({button}, {}).nodes;
    const auto list = std::ranges::find(nodes, "AXList", [](const auto& each) { return each.properties.role; });
    nodes.erase(nodes.begin(), list);
    std::erase_if(nodes, [](const auto& each) { return each.properties.role != "AXStaticText"; });
    return nodes;
  };
  const std::optional<Desktop::Element> opener = openerOf(accessibility, button);
  if (!opener || accessibility.perform(*opener, "AXPress") != Desktop::Code::ok) return {};
  std::vector<Desktop::Tree::Node> rows, before;
  // It unfolds.
  const bool isOpen = Base::within(3 * reader.policy().agentSettleMax, reader.policy().agentSettleStep, [&] {
    before = std::exchange(rows, texts());
    return !rows.empty() && rows.size() == before.size() &&
           rows.back().properties.frame == before.back().properties.frame;
  });
  if (!isOpen) return std::nullopt;
  std::vector<std::string> titles;
  for (const Desktop::Tree::Node& each : rows) {
    const std::string& title = each.properties.label();
    if (Base::sameIgnoringCase(title, Base::trimmed(value)) && each.properties.frame) {
      return each.properties.frame->center();
    }
    titles.push_back(title);
  }
  accessibility.perform(*opener, "AXPress");   // closes it again
  if (*opener == button) return std::nullopt;  // the rest of a long list is out of sight
  throw AXFailure(id + " shows no such choice; there: " + Base::joined(titles, ", "));
}

bool isEmpty(AXReader& reader, const std::string& id) {
  const Desktop::Element field = fieldFor(reader, id);
  return reader.accessibility().length(field).value == 0 &&
         reader.accessibility().readContents(field).value.value_or("").empty();
}

namespace {

std::vector<Desktop::MenuItem>::const_iterator choiceIn(const std::vector<Desktop::MenuItem>& choices,
                                                        std::string_view value) {
  return std::ranges::find_if(
      choices, [&](const Desktop::MenuItem& each) { return Base::sameIgnoringCase(each.title, Base::trimmed(value)); });
}

void choose(AXReader& reader, const Desktop::Element& button, const std::string& id, const std::string& value) {
  const std::vector<Desktop::MenuItem> choices = choicesOf(reader.accessibility(), button);
  // All that GTK 4 tells is the button in it that opens the list.
  const bool opensFirst =
      !choices.empty() && reader.accessibility().readContents(choices.front().element).role == "AXButton";
  if (opensFirst) throw ChoiceNotTaken(id + " takes a choice only while it is open: click it, then the choice");
  const auto choice = choiceIn(choices, value);
  if (choice == choices.end()) {
    std::vector<std::string> titles;
    for (const Desktop::MenuItem& each : choices) titles.push_back(each.title);
    throw AXFailure(titles.empty() ? id + " shows its choices only when it is open; click it first"
                                   : id + " has no such choice; there: " + Base::joined(titles, ", "));
  }
  // Firefox answers that it chose from a closed list, and does not. What a button offers may also leave its value
  // alone.
  auto now = [&] { return reader.accessibility().readContents(button).value; };
  const std::optional<std::string> before = now();
  const bool offersBefore = before && std::ranges::count(choices, *before, &Desktop::MenuItem::title) > 0;
  const bool changes = offersBefore && *before != choice->title;
  const bool pressed = !reader.accessibility().mayGoUnheard(choice->element) &&
                       (reader.perform("AXPress", choice->element, id) ||
                        reader.accessibility().choose(button, choice - choices.begin()) == Desktop::Code::ok);
  if (!pressed || (changes && !Base::within(reader.policy().typeInsertWait, reader.policy().typeKeyPoll,
                                            [&] { return now() != before; }))) {
    throw ChoiceNotTaken(id + " takes a choice only while it is open: click it, type the choice and press return");
  }
}

}  // namespace

void setValue(AXReader& reader, const std::string& id, const std::string& value, bool staysBehind) {
  Desktop::Element element = fieldFor(reader, id);
  Desktop::Accessibility& accessibility = reader.accessibility();
  if (accessibility.readContents(element).role == "AXPopUpButton") return choose(reader, element, id, value);
  auto must = [&](Desktop::Code code) {
    if (code != Desktop::Code::ok) throw AXFailure::refused("setting " + id + "'s value", code);
  };
  if (!accessibility.canSetValue(element)) {
    const Desktop::Properties now = accessibility.read(element);
    must(now.code);
    if (now.readOnly) {
      throw AXFailure(id + " is read-only: it takes no text. Look for what fills it, such as a button beside it");
    }
    throw AXFailure::notSettable(id);
  }
  accessibility.setFocused(element, staysBehind);
  const Desktop::Code code = accessibility.setValue(element, value);
  if (code == Desktop::Code::notTaken && accessibility.isNumber(element)) {
    throw AXFailure(id + " holds a number and did not take this one; it has " +
                    accessibility.readContents(element).value.value_or("none") +
                    " now. Click it and type what you want");
  }
  must(code);
}

std::optional<Desktop::Point> buttonToClick(AXReader& reader, const std::string& id) {
  const AXReader::Live live = reader.live(id);
  Desktop::Accessibility& accessibility = reader.accessibility();
  const Desktop::Properties its = accessibility.readContents(live.element);
  // One that stays pressed takes nothing; some of these, which unfold a part of a window, hear clicks at one end alone.
  if (its.role != "AXButton" || its.value) return std::nullopt;
  if (accessibility.placesAreRough(live.element)) return std::nullopt;
  const auto application = activeApplication(reader, live.element);
  const auto focused = application ? accessibility.focused(*application).value : std::nullopt;
  if (!focused || accessibility.readContents(*focused).ownRole() != "AXTextField") return std::nullopt;
  if (enclosing(reader, live.element, {"AXToolbar", "AXWebArea"})) return std::nullopt;
  return placeOf(reader, live, id);
}

std::optional<Desktop::Point> fieldToClick(AXReader& reader, const std::string& id) {
  if (id == PlimCore::ElementID::focused) return std::nullopt;
  const AXReader::Live live = reader.live(id, AXReader::Place::any);
  Desktop::Accessibility& accessibility = reader.accessibility();
  const bool isLine = accessibility.readContents(live.element).ownRole() == "AXTextField";
  if (!isLine || !accessibility.canSetValue(live.element) || accessibility.isNumber(live.element)) return std::nullopt;
  const auto application = activeApplication(reader, live.element);
  if (!application || accessibility.focused(*application).value == live.element) return std::nullopt;
  if (accessibility.setFocused(live.element) == Desktop::Code::ok) return std::nullopt;
  return placeOf(reader, live, id);
}

namespace {

/// One that can be written in takes the keyboard only through the field inside.
bool focusWithin(Desktop::Accessibility& accessibility, const Desktop::Element& button) {
  if (accessibility.setFocused(button) == Desktop::Code::ok) return true;
  const std::vector<Desktop::Tree::Node> inside = accessibility.walk({button}, {.levels = 2}).nodes;
  return std::ranges::any_of(inside, [&](const Desktop::Tree::Node& each) {
    return each.properties.role == "AXTextField" && accessibility.setFocused(each.element) == Desktop::Code::ok;
  });
}

}  // namespace

std::optional<ChoiceKeys> focusChoice(AXReader& reader, const std::string& id, const std::string& value) {
  const Desktop::Element button = fieldFor(reader, id);
  Desktop::Accessibility& accessibility = reader.accessibility();
  const Desktop::App owner = reader.owner(button);
  requireFront(reader, owner);
  if (!focusWithin(accessibility, button)) return std::nullopt;
  const std::optional<Desktop::Element> focused = awaitFocus(reader, owner, [&](const Desktop::Element& each) {
    return each == button || accessibility.parent(each).value == button;
  });
  if (!focused) return std::nullopt;
  const std::vector<Desktop::MenuItem> choices = choicesOf(accessibility, button);
  const auto now = choiceIn(choices, accessibility.readContents(button).value.value_or(""));
  const auto then = choiceIn(choices, value);
  const bool isKnown = now != choices.end() && then != choices.end();
  // Where a press goes unheard, each letter would choose.
  const bool takesLetters = *focused == button && !(isKnown && accessibility.mayGoUnheard(then->element));
  return ChoiceKeys{owner.id, takesLetters, isKnown ? then - now : 0};
}

}  // namespace plim_host
