#include "Desktop/Accessibility/Actions.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <algorithm>
#include <optional>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Clicks.h"
#include "Desktop/Accessibility/Hands.h"
#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop::Actions {

namespace {

/// What "AXPress" may be called, the likeliest first.
constexpr std::string_view pressNames[] = {"click",  "press", "jump",     "toggle",     "check",
                                           "select", "open",  "activate", "togglepopup"};

/// An element at a glance, and the names of its own actions, in small letters, each at its number.
std::pair<Properties, std::vector<std::string>> actsOf(Conversation& conversation, const Element& element) {
  Properties properties{.code = Code::gone};
  std::vector<std::string> names;
  if (!element) return {properties, names};
  read(conversation, element, Detail::glance, [&](Reading& reading) { properties = std::move(reading.properties); });
  conversation.ask(element, Bus::getActions, nullptr,
                   [&](Code, GVariant* values) { names = Values::firstTexts(values); });
  conversation.finish();
  // The list has them in the person's language, or leaves them out.
  for (size_t i = 0; i < names.size(); i++) {
    conversation.ask(element, Bus::getActionName, g_variant_new("(i)", int(i)),
                     [&names, i](Code, GVariant* values) { names[i] = Values::text(values); });
  }
  conversation.finish();
  for (std::string& each : names) each = Base::lower(each);
  return {std::move(properties), std::move(names)};
}

/// The number of the first of an element's actions that does what one of the system's does.
std::optional<int> numberOf(std::string_view action, std::string_view role, const std::vector<std::string>& names) {
  auto number = [&](std::string_view name) -> std::optional<int> {
    auto found = std::find(names.begin(), names.end(), name);
    return found == names.end() ? std::nullopt : std::optional(int(found - names.begin()));
  };
  // In a field "activate" is what the return key does.
  if (action == "AXConfirm") return isField(role) ? number("activate") : std::nullopt;
  if (action != "AXPress") return std::nullopt;
  for (std::string_view each : pressNames) {
    auto found = each == "activate" && isField(role) ? std::nullopt : number(each);
    if (found) return found;
  }
  return std::nullopt;
}

/// A click selects an item of a list. What programs offer there instead opens it, or selects it without choosing it,
/// unless it is a box to tick. File managers have their files as images too.
bool onlySelects(Conversation& conversation, const Element& element, std::string_view role,
                 const std::vector<std::string>& names) {
  if (role == "AXImage" && std::ranges::count(names, "open") > 0) return true;  // a file
  if (role != "AXRow" && role != "AXCell") return false;
  const Habits& habits = habitsOf(conversation, element);
  const bool isTick = habits.ticksAreCells && std::ranges::count(names, "toggle") > 0;
  return !habits.pressesRows && !isTick;
}

/// One that opens a menu may take no press itself, and have a button in it that does.
std::optional<Element> buttonWithin(Conversation& conversation, std::string_view role, const Element& element) {
  if (role != "AXButton") return std::nullopt;
  const std::vector<Reading> all = Lookup::children(conversation, element).value;
  const auto its = std::ranges::find(all, "AXButton", [](const Reading& each) { return each.properties.role; });
  return its == all.end() ? std::nullopt : std::optional(its->element);
}

}  // namespace

std::vector<std::string> of(Conversation& conversation, const Element& element) {
  auto [properties, names] = actsOf(conversation, element);
  const std::string& role = properties.role;
  std::vector<std::string> all;
  if (onlySelects(conversation, element, role, names)) return all;
  for (const char* each : {"AXPress", "AXConfirm"}) {
    if (numberOf(each, role, names)) all.emplace_back(each);
  }
  const auto within = all.empty() ? buttonWithin(conversation, role, element) : std::nullopt;
  return within ? of(conversation, *within) : all;
}

Code perform(Conversation& conversation, const Element& element, std::string_view action) {
  auto [properties, names] = actsOf(conversation, element);
  if (properties.code != Code::ok) return properties.code;
  // Programs answer that they pressed what is switched off.
  if (!properties.enabled.value_or(true)) return Code::notTaken;
  if (onlySelects(conversation, element, properties.role, names)) return Code::noAction;
  auto number = numberOf(action, properties.role, names);
  if (!number) {
    const auto within = buttonWithin(conversation, properties.role, element);
    return within ? perform(conversation, *within, action) : Code::noAction;
  }
  Code code = Hands(conversation, element).act(Bus::doAction, g_variant_new("(i)", *number));
  // The tabs of GTK 4 are buttons too.
  if (code == Code::ok && (properties.role == "AXButton" || properties.role == "AXTab")) {
    awaitClick(conversation, element);
  }
  return code;
}

bool mayGoUnheard(Conversation& conversation, const Element& element) {
  const auto [properties, names] = actsOf(conversation, element);
  const bool isItem = properties.role == "AXStaticText" && std::ranges::count(names, "click") > 0;
  if (isItem) return habitsOf(conversation, element).itemsMayNotHear;
  const bool isBox = properties.role == "AXCheckBox" || properties.role == "AXRadioButton";
  const bool isCell = properties.role == "AXCell" && std::ranges::count(names, "toggle") > 0;
  if (!isBox && !isCell) return false;
  const Habits& habits = habitsOf(conversation, element);
  return isBox ? habits.boxesMayNotHear : habits.ticksAreCells;
}

namespace {

/// Whether an item lies within its list. The file manager of KDE says of all files that they show.
bool isInList(Conversation& conversation, const Element& item, const Rectangle& frame) {
  const std::string role = Lookup::read(conversation, item, Detail::glance).properties.role;
  if (role != "AXRow" && role != "AXCell") return true;
  const std::optional<Element> list = Lookup::parent(conversation, item).value;
  const Properties its = list ? Lookup::read(conversation, *list, Detail::full).properties : Properties();
  const bool isList = its.role == "AXTable" || its.role == "AXOutline" || its.role == "AXList";
  return !isList || !its.frame || its.frame->contains(frame.center());
}

/// Where programs do not tell what shows, what is out of sight has no place.
bool isInView(Conversation& conversation, const Element& element) {
  bool shows = false;
  std::optional<Rectangle> frame;
  conversation.ask(element, Bus::getState, nullptr,
                   [&](Code, GVariant* values) { shows = Values::states(values).has(ATSPI_STATE_SHOWING); });
  conversation.ask(element, Bus::getExtents, g_variant_new("(u)", conversation.coordinates(element)),
                   [&](Code, GVariant* values) { frame = Values::frame(values); });
  conversation.finish();
  const Habits& habits = habitsOf(conversation, element);
  if (!frame || (habits.tellsWhatShows && !shows)) return false;
  return !habits.hiddenRowsHavePlaces || isInList(conversation, element, *frame);
}

}  // namespace

Code reveal(Conversation& conversation, const Element& element) {
  constexpr int tries = 10;
  for (int i = 0; i < tries; i++) {
    if (isInView(conversation, element)) return Code::ok;
    Code code = Hands(conversation, element).act(Bus::scrollTo, g_variant_new("(u)", ATSPI_SCROLL_ANYWHERE));
    if (code != Code::ok) {
      // Lists go on when they have measured the items before.
      const std::string role = Lookup::read(conversation, element, Detail::glance).properties.role;
      const bool isItem = role == "AXRow" || role == "AXCell";
      if (!isItem && !habitsOf(conversation, element).scrollsByFocus) return Code::noValue;
      if (Hands(conversation, element).act(Bus::grabFocus, nullptr) != Code::ok) return Code::noValue;
    }
    if (!Base::pause(Base::monotonicClock(), 0.05)) break;
  }
  return isInView(conversation, element) ? Code::ok : Code::noValue;
}

}  // namespace Desktop::Actions
