#include "PlimHost/Reader/Menus.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {

using Desktop::MenuItem;

namespace {

Desktop::Element menuBar(AXReader& reader, const std::optional<std::string>& id) {
  Desktop::App app = reader.app(id);
  refuseOurs(app.pid.value_or(0));
  auto application = reader.application(app);
  Desktop::Reply<std::optional<Desktop::Element>> bar{Desktop::Code::noAttribute, std::nullopt};
  if (application) bar = reader.accessibility().menuBar(*application);
  if (!bar.value) throw AXFailure::refused("reading its menu bar", static_cast<int32_t>(bar.code));
  return *bar.value;
}

std::vector<MenuItem> itemsOf(AXReader& reader, const std::optional<Desktop::Element>& menu) {
  if (!menu) return {};
  auto [code, items] = reader.accessibility().menuItems(*menu);
  if (code == Desktop::Code::noAnswer) throw AXFailure::refused("reading its menus", static_cast<int32_t>(code));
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

/// The entries on the way to an item, itself the last. Throws when there is none.
std::vector<MenuItem> wayTo(AXReader& reader, const MenuPath& path, const Desktop::Element& bar) {
  if (path.empty()) throw AXFailure::noMenu({}, titlesOf(itemsOf(reader, bar)));
  std::vector<MenuItem> way;
  for (const std::string& title : path) {
    std::vector<MenuItem> level = itemsOf(reader, way.empty() ? bar : way.back().submenu);
    auto next = std::ranges::find_if(level, [&](const MenuItem& each) { return fits(each.title, title); });
    if (next == level.end()) {
      throw AXFailure::noMenu({path.begin(), path.begin() + std::ssize(way) + 1}, titlesOf(level));
    }
    way.push_back(std::move(*next));
  }
  return way;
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
    list(itemsOf(reader, wayTo(reader, under, bar).back().submenu), under, most, entries);
    return entries;
  }
  for (const MenuItem& menu : itemsOf(reader, bar)) {
    if (!menu.title.empty() && entries.size() < most) {
      list(itemsOf(reader, menu.submenu), {menu.title}, most, entries);
    }
  }
  return entries;
}

bool pressMenu(AXReader& reader, const MenuPath& path, const std::optional<std::string>& app) {
  reader.requireTrust();
  std::vector<MenuItem> way = wayTo(reader, path, menuBar(reader, app));
  const MenuItem item = std::move(way.back());
  way.pop_back();
  const std::string what = "menu " + Base::joined(path, " > ");
  // Behind the window in front no menu may open: it would take the keyboard from the person.
  if (!app && item.wantsOpenMenu && !item.submenu && item.enabled.value_or(true)) {
    for (const MenuItem& menu : way) reader.perform("AXPress", menu.element, what);
  }
  if (!reader.perform("AXPress", item.element, what)) {
    throw AXFailure::refused(what, static_cast<int32_t>(Desktop::Code::noAction));
  }
  const bool opensDialog = item.title.ends_with("...") || item.title.ends_with("…");
  return item.keepsMenu && !opensDialog;
}

}  // namespace plim_host
