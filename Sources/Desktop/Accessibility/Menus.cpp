#include "Desktop/Accessibility/Menus.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop {

namespace {

/// How far below its window a menu bar is looked for.
constexpr int depthOfMenuBars = 8;

struct Entry {
  MenuItem item;
  uint32_t role = 0;
  States states;
  std::vector<Element> children;
};

/// Reads entries of a menu, each to its place.
std::vector<Entry> entries(Conversation& conversation, const std::vector<Element>& elements) {
  std::vector<Entry> all(elements.size());
  for (size_t i = 0; i < elements.size(); i++) {
    Entry& entry = all[i];
    const Element& element = entry.item.element = elements[i];
    conversation.ask(element, Bus::getRole, nullptr,
                     [&](Code, GVariant* values) { entry.role = Values::number(values).value_or(0); });
    conversation.ask(element, Bus::getState, nullptr, [&](Code code, GVariant* values) {
      entry.states = Values::states(values);
      if (code == Code::ok) entry.item.enabled = isEnabled(entry.states);
    });
    conversation.get(element, Bus::name,
                     [&](Code, GVariant* values) { entry.item.title = Base::trimmed(Values::text(values)); });
    conversation.ask(element, Bus::getKeyBinding, g_variant_new("(i)", 0), [&](Code, GVariant* values) {
      Shortcut shortcut = shortcutIn(Values::text(values));
      entry.item.key = std::move(shortcut.key);
      entry.item.modifiers = shortcut.modifiers;
    });
    conversation.ask(element, Bus::getChildren, nullptr,
                     [&](Code, GVariant* values) { entry.children = Values::elements(values); });
  }
  conversation.finish();
  return all;
}

/// GTK hangs the items of a submenu under its entry, Qt puts a menu in between.
std::optional<Element> submenuOf(const Entry& entry) {
  if (entry.role == ATSPI_ROLE_MENU) return entry.item.element;
  if (entry.role == ATSPI_ROLE_MENU_ITEM && !entry.children.empty()) return entry.children.front();
  return std::nullopt;
}

/// The key that both toolkits call Delete: what is written on the system's own "delete" deletes backwards.
std::string nameOf(std::string_view key) {
  return key == "Delete" || key == "Del" || key == "KP_Delete" ? "forwarddelete" : std::string(key);
}

constexpr int shift = 1, option = 2, control = 4, noCommand = 8;

/// The control key stands for command here.
void press(std::string_view modifier, Shortcut& shortcut) {
  if (modifier == "Ctrl" || modifier == "Primary" || modifier == "Control") shortcut.modifiers &= ~noCommand;
  if (modifier == "Shift") shortcut.modifiers |= shift;
  if (modifier == "Alt") shortcut.modifiers |= option;
  if (modifier == "Meta" || modifier == "Super") shortcut.modifiers |= control;
}

/// The menu bar of a window, one that has a place before others; missing when it has none near its top.
std::optional<Element> menuBarIn(Conversation& conversation, const Element& window) {
  std::optional<Element> hidden;
  std::vector<Element> level = {window};
  for (int depth = 0; depth < depthOfMenuBars && !level.empty(); depth++) {
    std::vector<std::vector<Element>> below(level.size());
    std::vector<uint32_t> roles(level.size());
    std::vector<bool> placed(level.size());
    for (size_t i = 0; i < level.size(); i++) {
      conversation.ask(level[i], Bus::getRole, nullptr,
                       [&, i](Code, GVariant* values) { roles[i] = Values::number(values).value_or(0); });
      conversation.ask(level[i], Bus::getExtents, g_variant_new("(u)", conversation.coordinates(level[i])),
                       [&, i](Code, GVariant* values) { placed[i] = Values::frame(values).has_value(); });
      conversation.ask(level[i], Bus::getChildren, nullptr,
                       [&, i](Code, GVariant* values) { below[i] = Values::elements(values); });
    }
    conversation.finish();
    std::vector<Element> next;
    for (size_t i = 0; i < level.size(); i++) {
      const bool bar = roles[i] == ATSPI_ROLE_MENU_BAR;
      if (bar && placed[i]) return level[i];
      if (bar && !hidden) hidden = level[i];
      next.insert(next.end(), below[i].begin(), below[i].end());
    }
    level = std::move(next);
  }
  return hidden;
}

}  // namespace

Shortcut shortcutIn(std::string_view binding) {
  const auto parts = Base::split(binding, ';', true);
  if (parts.size() >= 2) binding = parts.size() > 2 ? parts[2] : "";  // before it stand the keys within menus
  // Qt gives the underlined letter of an item that has no shortcut.
  const bool isLetter = binding.size() == 5 && binding.starts_with("Alt+") && Base::ASCII::isLetter(binding.back());
  if (parts.size() < 3 && isLetter) return {};
  Shortcut shortcut{.modifiers = noCommand};
  while (binding.starts_with('<')) {
    size_t end = binding.find('>');
    if (end == binding.npos) return {};
    press(binding.substr(1, end - 1), shortcut);
    binding.remove_prefix(end + 1);
  }
  binding = binding.substr(0, binding.find(", "));  // of a sequence of keys the first
  for (size_t plus = binding.find('+'); plus != binding.npos && plus + 1 < binding.size(); plus = binding.find('+')) {
    press(binding.substr(0, plus), shortcut);
    binding.remove_prefix(plus + 1);
  }
  if (binding.empty() || binding == "VoidSymbol") return {};
  shortcut.key = nameOf(binding);
  return shortcut;
}

MenuItem menuItem(Conversation& conversation, const Element& item) {
  return std::move(entries(conversation, {item}).front().item);
}

Reply<std::vector<MenuItem>> menuItems(Conversation& conversation, const Element& menu) {
  Reply<std::vector<MenuItem>> reply;
  std::vector<Element> children;
  conversation.ask(menu, Bus::getChildren, nullptr, [&](Code code, GVariant* values) {
    reply.code = code;
    children = Values::elements(values);
  });
  conversation.finish();
  std::vector<Entry> all = entries(conversation, children);
  // GTK tells hidden entries from those of a closed menu; Qt lists none that are hidden, and office programs call none
  // visible.
  auto isVisible = [](const Entry& entry) { return entry.states.has(ATSPI_STATE_VISIBLE); };
  const bool wantOpening = habitsOf(conversation, menu).menusWantOpening, tells = std::ranges::any_of(all, isVisible);
  for (Entry& entry : all) {
    entry.item.submenu = submenuOf(entry);
    const bool ticks = entry.role == ATSPI_ROLE_CHECK_MENU_ITEM || entry.role == ATSPI_ROLE_RADIO_MENU_ITEM;
    if (ticks) entry.item.on = entry.states.has(ATSPI_STATE_CHECKED);
    entry.item.keepsMenu = wantOpening && !tells;
    entry.item.wantsOpening = wantOpening && tells;
    if (!wantOpening || !tells || isVisible(entry)) reply.value.push_back(std::move(entry.item));
  }
  return reply;
}

Reply<std::optional<Element>> menuBar(Conversation& conversation, const Element& of) {
  if (of.path() != rootPath) {
    auto bar = menuBarIn(conversation, of);
    return {bar ? Code::ok : Code::noAttribute, std::move(bar)};
  }
  auto [code, windows] = Lookup::children(conversation, of);
  std::stable_partition(windows.begin(), windows.end(),
                        [](const Reading& each) { return each.states.has(ATSPI_STATE_ACTIVE); });
  for (const Reading& each : windows) {
    if (auto bar = menuBarIn(conversation, each.element)) return {Code::ok, bar};
  }
  return {code == Code::ok ? Code::noAttribute : code, std::nullopt};
}

}  // namespace Desktop
