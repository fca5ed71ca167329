#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"

/// A device looks into the menus of the application in front: one question, one answer.
namespace PlimProtocol {

struct MenuRequest {
  std::vector<std::string> path;  ///< titles from the menu bar down; empty for the menu bar itself
  bool operator==(const MenuRequest&) const = default;
};
BASE_JSON(MenuRequest);

struct MacMenuItem {
  std::vector<std::string> path;  ///< its own title last
  bool enabled = false;
  std::optional<std::string> shortcut;  ///< such as "cmd+shift+s"
  bool submenu = false;
  bool operator==(const MacMenuItem&) const = default;
};
BASE_JSON(MacMenuItem);

struct MacMenu {
  std::optional<std::string> app;
  std::vector<std::string> path;  ///< as it was asked for
  std::vector<MacMenuItem> items;
  std::optional<std::string> problem;  ///< why there is no answer
  bool operator==(const MacMenu&) const = default;
};
BASE_JSON(MacMenu);

}  // namespace PlimProtocol
