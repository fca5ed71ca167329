#include "PlimHost/Reader/Menus.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Surroundings.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {

using Desktop::MenuItem;
using PlimCore::Action;

namespace {

Desktop::Element menuBar(AXReader& reader, const std::optional<std::string>& id) {
  Desktop::App app = reader.app(id);
  refuseOurs(app.pid.value_or(0));
  const auto application = reader.application(app);
  if (!application) throw AXFailure::mute(app.name);
  for (const Desktop::Element& window : reader.windowsOf(app, *application)) {
    if (const auto bar = reader.accessibility().menuBar(window).value) return *bar;
  }
  const auto bar = reader.accessibility().menuBar(*application);
  if (!bar.value && bar.code == Desktop::Code::noAttribute) throw AXFailure::noMenuBar(app.name);
  if (!bar.value) throw AXFailure::refused("reading its menu bar", bar.code);
  return *bar.value;
}

std::vector<MenuItem> itemsOf(AXReader& reader, const std::optional<Desktop::Element>& menu) {
  if (!menu) return {};
  auto [code, items] = reader.accessibility().menuItems(*menu);
  if (code == Desktop::Code::noAnswer) throw AXFailure::refused("reading its menus", code);
  return items;
}

bool fits(std::string_view title, std::string_view wanted) {
  auto plain = [](std::string_view text) { return Base::lower(Base::replaced(text, "...", "…")); };
  return plain(title) == plain(wanted);
}

std::vector<std::string> titlesOf(const std::vector<MenuItem>& items) {
  std::vector<std::string> all;
  for (const MenuItem& each : items) {
    if (!each.title.empty()) all.push_back(each.title);
  }
  return all;
}

std::string nameOf(const MenuPath& path) { return "menu " + Base::joined(path, " > "); }

/// That of a level of the path. Throws when there is none.
MenuItem entryOf(std::vector<MenuItem> level, const MenuPath& path, size_t depth) {
  auto found = std::ranges::find_if(level, [&](const MenuItem& each) { return fits(each.title, path[depth]); });
  if (found == level.end()) throw AXFailure::noMenu({path.begin(), path.begin() + depth + 1}, titlesOf(level));
  return std::move(*found);
}

/// Those of a menu that may be closed. Throws when it has none before it opens.
std::vector<MenuItem> itemsIn(AXReader& reader, const MenuItem& menu) {
  std::vector<MenuItem> items = itemsOf(reader, menu.submenu);
  if (items.empty() && menu.submenu && menu.wantsOpening) throw AXFailure::notFilled(menu.title);
  return items;
}

/// Throws when there is none.
MenuItem itemAt(AXReader& reader, const MenuPath& path, const Desktop::Element& bar) {
  if (path.empty()) throw AXFailure::noMenu({}, titlesOf(itemsOf(reader, bar)));
  MenuItem found{.submenu = bar};
  for (size_t depth = 0; depth < path.size(); depth++) found = entryOf(itemsIn(reader, found), path, depth);
  return found;
}

void press(AXReader& reader, const MenuItem& item, const MenuPath& path) {
  if (reader.perform("AXPress", item.element, nameOf(path))) return;
  throw AXFailure::refused(nameOf(path), Desktop::Code::noAction);
}

bool opensDialog(const MenuItem& item) { return item.title.ends_with("...") || item.title.ends_with("…"); }

/// Whether the program shows one already, which may be the one that an item would bring up.
bool hasDialog(AXReader& reader, const Desktop::Element& bar) {
  const pid_t pid = reader.accessibility().pid(bar).value_or(0);
  return std::ranges::any_of(reader.services().windows.windows(false), [&](const Desktop::Window& each) {
    return each.pid == pid && each.layer == 0 && each.belongsTo != 0;
  });
}

/// What a menu item may bring up: windows, or a field in one of them. A dialog can be another program's.
class Shown {
 public:
  Shown(AXReader& reader, const Desktop::Element& bar) : focused_(focused(reader, bar)) {
    for (const Desktop::Window& each : reader.services().windows.windows(false)) windows_.insert(each.number);
  }

  bool hasMore(AXReader& reader, const Desktop::Element& bar) const {
    const bool hasWindow = std::ranges::any_of(reader.services().windows.windows(false), [&](const auto& each) {
      return each.layer == 0 && !windows_.contains(each.number) && !isOurs(each.pid);
    });
    return hasWindow || focused(reader, bar) != focused_;
  }

 private:
  static std::optional<Desktop::Element> focused(AXReader& reader, const Desktop::Element& bar) {
    const auto application = reader.application(reader.owner(bar));
    return application ? reader.accessibility().focused(*application).value : std::nullopt;
  }

  std::set<uint32_t> windows_;
  std::optional<Desktop::Element> focused_;
};

/// That of an application in which to choose something. Throws when a dialog holds it up.
Desktop::Element barFor(AXReader& reader, const std::optional<std::string>& id, const MenuPath& path) {
  Desktop::Element bar = menuBar(reader, id);
  reader.checkNotWaiting(reader.owner(bar), bar, nameOf(path));
  return bar;
}

/// Those of a menu that is just opening.
std::vector<MenuItem> itemsOfOpen(AXReader& reader, const std::optional<Desktop::Element>& menu) {
  std::vector<MenuItem> items;
  Base::within(reader.policy().typeKeyWait, reader.policy().typeKeyPoll, [&] {
    items = itemsOf(reader, menu);
    return !menu || !items.empty();
  });
  return items;
}

PlimCore::MenuChoice choiceOf(const MenuItem& item) {
  if (item.key.empty()) return {item.title};
  PlimCore::KeyCombo shortcut{item.key};
  if (!(item.modifiers & 8)) shortcut.modifiers.insert("cmd");
  if (item.modifiers & 4) shortcut.modifiers.insert("super");
  if (item.modifiers & 2) shortcut.modifiers.insert("option");
  if (item.modifiers & 1) shortcut.modifiers.insert("shift");
  return {item.title, std::move(shortcut)};
}

/// For an item of a menu that was empty until it opened: what it does was not known when the step was looked at.
void refuseUnforeseen(const MenuItem& item, const MenuPath& path) {
  const PlimCore::MenuChoice choice = choiceOf(item);
  const PlimCore::MenuChoice told{path.back()};
  const bool isAsked = told.ends() || told.closes() || !PlimCore::Actor::isAgentsCall();
  if (isAsked || !(choice.ends() || choice.closes())) return;
  const std::string key = PlimCore::MenuEntry::shortcutText(item.key, item.modifiers);
  throw PlimCore::AgentError(nameOf(path) + " is " + Base::replaced(key, "cmd+", "ctrl+") +
                             ", which the person may have to agree to: press that key. Nothing was chosen");
}

/// Opens one menu after the other, as a person does.
void openAndChoose(AXReader& reader, const MenuPath& path, std::vector<MenuItem> level,
                   const std::function<void()>& escape) {
  bool wasEmpty = false;
  for (size_t depth = 0; depth < path.size(); depth++) {
    try {
      const MenuItem item = entryOf(std::move(level), path, depth);
      const bool isLast = depth + 1 == path.size();
      if (!isLast && !item.submenu) throw AXFailure::noMenu({path.begin(), path.begin() + depth + 2}, {});
      if (isLast && wasEmpty) refuseUnforeseen(item, path);
      wasEmpty = !isLast && itemsOf(reader, item.submenu).empty();
      press(reader, item, path);
      if (!isLast) level = itemsOfOpen(reader, item.submenu);
    } catch (const std::exception&) {
      if (depth > 0) escape();
      throw;
    }
  }
}

/// Adds what a menu offers, as long as there is room.
void list(const std::vector<MenuItem>& items, const MenuPath& under, size_t most,
          std::vector<PlimCore::MenuEntry>& entries) {
  for (const MenuItem& item : items) {
    if (item.title.empty()) continue;
    if (entries.size() >= most) return;
    PlimCore::MenuEntry& entry = entries.emplace_back(PlimCore::MenuEntry{
        .path = under, .enabled = item.enabled, .submenu = item.submenu.has_value(), .on = item.on});
    entry.path.push_back(item.title);
    if (!item.key.empty()) entry.shortcut = PlimCore::MenuEntry::shortcutText(item.key, item.modifiers);
  }
}

}  // namespace

std::vector<PlimCore::MenuEntry> menus(AXReader& reader, const std::optional<std::string>& app, const MenuPath& under) {
  reader.requireTrust();
  const auto most = static_cast<size_t>(reader.policy().agentOutlineMaxRows);
  std::vector<PlimCore::MenuEntry> entries;
  Desktop::Element bar = menuBar(reader, app);
  if (!under.empty()) {
    list(itemsIn(reader, itemAt(reader, under, bar)), under, most, entries);
    return entries;
  }
  for (const MenuItem& menu : itemsOf(reader, bar)) {
    if (menu.title.empty() || entries.size() >= most) continue;
    const std::vector<MenuItem> items = itemsOf(reader, menu.submenu);
    const bool isFilled = !items.empty() || !menu.wantsOpening;
    isFilled ? list(items, {menu.title}, most, entries) : list({menu}, {}, most, entries);
  }
  return entries;
}

std::optional<PlimCore::MenuChoice> chosen(AXReader& reader, const Action& action,
                                           const std::optional<std::string>& app) {
  Desktop::Accessibility& accessibility = reader.accessibility();
  try {
    if (const auto* menu = action.as<Action::Menu>()) return choiceOf(itemAt(reader, menu->path, menuBar(reader, app)));
    const auto* click = action.as<Action::Click>();
    if (!click) return std::nullopt;
    std::optional<Desktop::Element> item;
    if (click->at.element()) {
      item = reader.element(click->at.element()->id);
    } else if (!reader.services().windows.openMenus().empty()) {
      item = elementAt(reader, *click->at.point());
    }
    const bool isItem = item && accessibility.readContents(*item).role == "AXMenuItem";
    return isItem ? std::optional(choiceOf(accessibility.menuItem(*item))) : std::nullopt;
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;  // whoever chooses it learns why
  }
}

void pressMenu(AXReader& reader, const MenuPath& path, const std::function<void()>& escape) {
  reader.requireTrust();
  const Desktop::Element bar = barFor(reader, std::nullopt, path);
  std::vector<MenuItem> top = itemsOf(reader, bar);
  if (!path.empty() && std::ranges::any_of(top, &MenuItem::wantsOpening)) {
    return openAndChoose(reader, path, std::move(top), escape);
  }
  const MenuItem item = itemAt(reader, path, bar);
  press(reader, item, path);
  if (item.keepsMenu && !opensDialog(item)) escape();
}

void pressMenuBehind(AXReader& reader, const MenuPath& path, const std::string& app) {
  reader.requireTrust();
  const Desktop::Element bar = barFor(reader, app, path);
  const MenuItem item = itemAt(reader, path, bar);
  if (!opensDialog(item) || hasDialog(reader, bar)) return press(reader, item, path);
  // Some programs say yes and leave it out as long as they are behind.
  constexpr double patience = 3, step = 0.1;
  const Shown before(reader, bar);
  press(reader, item, path);
  if (Base::within(patience, step, [&] { return before.hasMore(reader, bar); })) return;
  PlimCore::StepResult::note(&PlimCore::StepResult::noDialog);
}

}  // namespace plim_host
