#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Picks a few of an application's keyboard shortcuts to offer.
namespace PlimCore::ShortcutPicks {

struct Item {
  std::vector<std::string> path;  ///< menu titles from the menu bar down to the item's own
  std::string shortcut;           ///< key names joined by "+"

  std::string_view title() const { return path.empty() ? std::string_view() : path.back(); }
  bool operator==(const Item&) const = default;
};

/// Those that lie directly in a menu, the middle menus first (they hold what is the application's own), without those
/// that nearly every application has. `menus` are the titles of the menu bar, `items` in menu order.
std::vector<Item> pick(const std::vector<std::string>& menus, const std::vector<Item>& items, size_t limit);

}  // namespace PlimCore::ShortcutPicks
