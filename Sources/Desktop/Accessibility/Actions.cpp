#include "Desktop/Accessibility/Actions.h"

#include <gio/gio.h>

#include <algorithm>
#include <optional>

#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Clicks.h"
#include "Desktop/Accessibility/Hands.h"
#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop::Actions {

namespace {

/// What "AXPress" may be called, the likeliest first.
constexpr std::string_view pressNames[] = {"click", "press", "jump", "toggle", "check", "select", "open", "activate"};

/// The names of an element's own actions, in small letters, each at its number.
std::vector<std::string> namesOf(Conversation& conversation, const Element& element) {
  std::vector<std::string> names;
  conversation.ask(element, Bus::getActions, nullptr,
                   [&](Code, GVariant* values) { names = Values::firstTexts(values); });
  conversation.finish();
  // Chromium leaves the names out of its list.
  for (size_t i = 0; i < names.size(); i++) {
    if (!names[i].empty()) continue;
    conversation.ask(element, Bus::getActionName, g_variant_new("(i)", int(i)),
                     [&names, i](Code, GVariant* values) { names[i] = Values::text(values); });
  }
  conversation.finish();
  for (std::string& each : names) each = Base::lower(each);
  return names;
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

/// A click selects an item of a list. What programs offer there instead opens it, or selects it without choosing it.
bool onlySelects(Conversation& conversation, const Element& element, std::string_view role) {
  return (role == "AXRow" || role == "AXCell") && toolkitOf(conversation, element) != Toolkit::chromium;
}

}  // namespace

std::vector<std::string> of(Conversation& conversation, const Element& element) {
  std::vector<std::string> names = namesOf(conversation, element), all;
  if (names.empty()) return all;
  std::string role = Lookup::read(conversation, element, Detail::glance).properties.role;
  if (onlySelects(conversation, element, role)) return all;
  for (const char* each : {"AXPress", "AXConfirm"}) {
    if (numberOf(each, role, names)) all.emplace_back(each);
  }
  return all;
}

Code perform(Conversation& conversation, const Element& element, std::string_view action) {
  Properties properties = Lookup::read(conversation, element, Detail::glance).properties;
  if (properties.code != Code::ok) return properties.code;
  // Programs answer that they pressed what is switched off.
  if (!properties.enabled.value_or(true)) return Code::notTaken;
  if (onlySelects(conversation, element, properties.role)) return Code::noAction;
  auto number = numberOf(action, properties.role, namesOf(conversation, element));
  if (!number) return Code::noAction;
  Code code = Hands(conversation, element).act(Bus::doAction, g_variant_new("(i)", *number));
  if (code == Code::ok && properties.role == "AXButton") awaitClick(conversation, element);
  return code;
}

}  // namespace Desktop::Actions
