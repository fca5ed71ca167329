#include "Desktop/Accessibility/Roles.h"

#include <atspi/atspi-constants.h>

#include <array>

namespace Desktop {

namespace {

struct Row {
  AtspiRole role;
  std::string_view name;
};

constexpr Row rows[] = {
    {ATSPI_ROLE_APPLICATION, "AXApplication"},
    {ATSPI_ROLE_FRAME, "AXWindow"},
    {ATSPI_ROLE_WINDOW, "AXWindow"},
    {ATSPI_ROLE_DIALOG, "AXWindow"},
    {ATSPI_ROLE_ALERT, "AXWindow"},
    {ATSPI_ROLE_FILE_CHOOSER, "AXWindow"},
    {ATSPI_ROLE_COLOR_CHOOSER, "AXWindow"},
    {ATSPI_ROLE_FONT_CHOOSER, "AXWindow"},
    {ATSPI_ROLE_PUSH_BUTTON, "AXButton"},
    {ATSPI_ROLE_PUSH_BUTTON_MENU, "AXButton"},
    {ATSPI_ROLE_TOGGLE_BUTTON, "AXButton"},
    {ATSPI_ROLE_CHECK_BOX, "AXCheckBox"},
    {ATSPI_ROLE_RADIO_BUTTON, "AXRadioButton"},
    {ATSPI_ROLE_TEXT, "AXTextField"},
    {ATSPI_ROLE_ENTRY, "AXTextField"},
    {ATSPI_ROLE_SPIN_BUTTON, "AXTextField"},
    {ATSPI_ROLE_TERMINAL, "AXTextArea"},
    {ATSPI_ROLE_PASSWORD_TEXT, "AXSecureTextField"},
    {ATSPI_ROLE_COMBO_BOX, "AXPopUpButton"},
    {ATSPI_ROLE_LABEL, "AXStaticText"},
    {ATSPI_ROLE_STATIC, "AXStaticText"},
    {ATSPI_ROLE_LINK, "AXLink"},
    {ATSPI_ROLE_HEADING, "AXHeading"},
    {ATSPI_ROLE_DOCUMENT_WEB, "AXWebArea"},
    {ATSPI_ROLE_MENU_BAR, "AXMenuBar"},
    {ATSPI_ROLE_MENU, "AXMenu"},
    {ATSPI_ROLE_POPUP_MENU, "AXMenu"},
    {ATSPI_ROLE_MENU_ITEM, "AXMenuItem"},
    {ATSPI_ROLE_CHECK_MENU_ITEM, "AXMenuItem"},
    {ATSPI_ROLE_RADIO_MENU_ITEM, "AXMenuItem"},
    {ATSPI_ROLE_TEAROFF_MENU_ITEM, "AXMenuItem"},
    {ATSPI_ROLE_LIST_ITEM, "AXRow"},
    {ATSPI_ROLE_TABLE_ROW, "AXRow"},
    {ATSPI_ROLE_TREE_ITEM, "AXRow"},
    {ATSPI_ROLE_TABLE_CELL, "AXCell"},
    {ATSPI_ROLE_COLUMN_HEADER, "AXCell"},
    {ATSPI_ROLE_ROW_HEADER, "AXCell"},
    {ATSPI_ROLE_TABLE_COLUMN_HEADER, "AXCell"},
    {ATSPI_ROLE_TABLE_ROW_HEADER, "AXCell"},
    {ATSPI_ROLE_PAGE_TAB, "AXTab"},
    {ATSPI_ROLE_PAGE_TAB_LIST, "AXTabGroup"},
    {ATSPI_ROLE_LIST, "AXList"},
    {ATSPI_ROLE_LIST_BOX, "AXList"},
    {ATSPI_ROLE_TABLE, "AXTable"},
    {ATSPI_ROLE_TREE, "AXOutline"},
    {ATSPI_ROLE_TREE_TABLE, "AXOutline"},
    {ATSPI_ROLE_SCROLL_PANE, "AXScrollArea"},
    {ATSPI_ROLE_SCROLL_BAR, "AXScrollBar"},
    {ATSPI_ROLE_SLIDER, "AXSlider"},
    {ATSPI_ROLE_PROGRESS_BAR, "AXProgressIndicator"},
    {ATSPI_ROLE_IMAGE, "AXImage"},
    {ATSPI_ROLE_ICON, "AXImage"},
    {ATSPI_ROLE_TOOL_BAR, "AXToolbar"},
    {ATSPI_ROLE_PANEL, "AXGroup"},
    {ATSPI_ROLE_FILLER, "AXGroup"},
    {ATSPI_ROLE_SECTION, "AXGroup"},
    {ATSPI_ROLE_PARAGRAPH, "AXGroup"},
    {ATSPI_ROLE_FORM, "AXGroup"},
    {ATSPI_ROLE_GROUPING, "AXGroup"},
    {ATSPI_ROLE_LANDMARK, "AXGroup"},
    {ATSPI_ROLE_ARTICLE, "AXGroup"},
    {ATSPI_ROLE_STATUS_BAR, "AXGroup"},
    {ATSPI_ROLE_LAYERED_PANE, "AXGroup"},
    {ATSPI_ROLE_SPLIT_PANE, "AXSplitGroup"},
};

constexpr auto names = [] {
  std::array<std::string_view, ATSPI_ROLE_LAST_DEFINED> all;
  all.fill("AXUnknown");
  for (const Row& each : rows) all[each.role] = each.name;
  return all;
}();

}  // namespace

std::string_view roleName(uint32_t role, States states) {
  if (role >= names.size()) return "AXUnknown";
  if (role == ATSPI_ROLE_COMBO_BOX && states.has(ATSPI_STATE_EDITABLE)) return "AXComboBox";
  // The editors of many web pages are plain sections to write in; what is in them is not multi-line itself.
  const bool field = names[role] == "AXTextField" || (names[role] == "AXGroup" && states.has(ATSPI_STATE_EDITABLE));
  if (field && states.has(ATSPI_STATE_MULTI_LINE)) return "AXTextArea";
  return names[role];
}

std::string_view landmarkName(std::string_view webRole) {
  constexpr std::pair<std::string_view, std::string_view> landmarks[] = {{"navigation", "AXLandmarkNavigation"},
                                                                         {"banner", "AXLandmarkBanner"},
                                                                         {"main", "AXLandmarkMain"},
                                                                         {"complementary", "AXLandmarkComplementary"},
                                                                         {"contentinfo", "AXLandmarkContentInfo"}};
  for (const auto& [role, name] : landmarks) {
    if (role == webRole) return name;
  }
  return "AXGroup";
}

bool isEnabled(States states) { return states.has(ATSPI_STATE_SENSITIVE) || states.has(ATSPI_STATE_ENABLED); }

bool isSheetCell(uint32_t role, States states) {
  return role == ATSPI_ROLE_TABLE_CELL && states.has(ATSPI_STATE_MULTI_LINE);
}

bool isField(std::string_view roleName) {
  return roleName == "AXTextField" || roleName == "AXTextArea" || roleName == "AXSecureTextField" ||
         roleName == "AXComboBox";
}

}  // namespace Desktop
