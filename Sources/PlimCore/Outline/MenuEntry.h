#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace PlimCore {

/// An item of an application's menus.
struct MenuEntry {
  std::vector<std::string> path;  ///< titles from the menu bar down, its own last
  std::optional<bool> enabled;    ///< missing when it cannot be told
  std::optional<std::string> shortcut;
  bool submenu = false;
  std::optional<bool> on;  ///< whether it is ticked; missing for an item that never is

  /// "cmd+shift+s". `modifiers`: 1 shift, 2 option, 4 control, 8 no command key.
  static std::string shortcutText(std::string_view key, int modifiers);

  bool operator==(const MenuEntry&) const = default;
};

}  // namespace PlimCore
