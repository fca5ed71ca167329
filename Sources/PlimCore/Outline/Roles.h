#pragma once

#include <string_view>

namespace PlimCore {

struct AXNode;

/// What the outline makes of an element, by its role.
struct RoleTraits {
  bool silent = false;   ///< only holds others: no line unless it has words of its own
  bool control = false;  ///< can be acted on
  bool region = false;   ///< a page's menu, header, footer or side bar
  bool border = false;   ///< what is inside belongs together: a section ends with it
  bool toggle = false;   ///< its value is on or off
  bool secret = false;   ///< nothing of what it holds is told or searched
};

RoleTraits traitsOf(std::string_view role);
/// Whether its value says if it is on. A button that stays pressed has one, others have none.
bool isToggle(const AXNode& node);

}  // namespace PlimCore
