#include "PlimCore/Outline/Roles.h"

#include <unordered_map>

#include "PlimCore/Outline/AXNode.h"

namespace PlimCore {

RoleTraits traitsOf(std::string_view role) {
  constexpr RoleTraits silent{.silent = true};
  constexpr RoleTraits control{.control = true};
  constexpr RoleTraits toggle{.control = true, .toggle = true};
  constexpr RoleTraits region{.region = true, .border = true};
  constexpr RoleTraits border{.border = true};
  static const std::unordered_map<std::string_view, RoleTraits> table = {
      {"AXGroup", silent},
      {"AXUnknown", silent},
      {"AXScrollArea", silent},
      {"AXScrollBar", silent},
      {"AXSplitGroup", silent},
      {"AXSplitter", silent},
      {"AXLayoutArea", silent},
      {"AXLayoutItem", silent},
      {"AXImage", silent},
      {"AXStaticText", silent},
      {"AXButton", control},
      {"AXMenuButton", control},
      {"AXPopUpButton", control},
      {"AXComboBox", control},
      {"AXLink", control},
      {"AXTextField", control},
      {"AXTextArea", control},
      {"AXSecureTextField", RoleTraits{.control = true, .secret = true}},
      {"AXSearchField", control},
      {"AXDateField", control},
      {"AXTimeField", control},
      {"AXColorWell", control},
      {"AXSlider", control},
      {"AXIncrementor", control},
      {"AXStepper", control},
      {"AXDisclosureTriangle", control},
      {"AXMenuItem", control},
      {"AXMenuBarItem", control},
      {"AXTab", control},
      {"AXRow", control},
      {"AXCell", control},
      {"AXCheckBox", toggle},
      {"AXRadioButton", toggle},
      {"AXSwitch", toggle},
      {"AXLandmarkNavigation", region},
      {"AXLandmarkBanner", region},
      {"AXLandmarkComplementary", region},
      {"AXLandmarkContentInfo", region},
      {"AXBackground", region},
      {"AXLandmarkMain", border},
      {"AXWebArea", border},
      {"AXWindow", border},
      {"AXSheet", border},
  };
  auto found = table.find(role);
  return found == table.end() ? RoleTraits() : found->second;
}

bool isToggle(const AXNode& node) {
  return traitsOf(node.role).toggle || (node.role == "AXButton" && (node.value == "0" || node.value == "1"));
}

}  // namespace PlimCore
