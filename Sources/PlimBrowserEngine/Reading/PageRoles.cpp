#include "PlimBrowserEngine/Reading/PageRoles.h"

#include <unordered_map>

#include "Base/Text/Text.h"
#include "PlimBrowserEngine/Reading/Document.h"

namespace PlimBrowserEngine {
namespace {

using Table = std::unordered_map<std::string_view, std::string_view>;

std::string_view in(const Table& table, std::string_view key, std::string_view otherwise = {}) {
  auto found = table.find(key);
  return found == table.end() ? otherwise : found->second;
}

const Table writtenRoles = {
    {"button", "AXButton"},
    {"link", "AXLink"},
    {"checkbox", "AXCheckBox"},
    {"switch", "AXSwitch"},
    {"radio", "AXRadioButton"},
    {"textbox", "AXTextField"},
    {"searchbox", "AXTextField"},
    {"spinbutton", "AXTextField"},
    {"combobox", "AXComboBox"},
    {"slider", "AXSlider"},
    {"progressbar", "AXProgressIndicator"},
    {"menu", "AXMenu"},
    {"menubar", "AXMenuBar"},
    {"menuitem", "AXMenuItem"},
    {"menuitemcheckbox", "AXMenuItem"},
    {"menuitemradio", "AXMenuItem"},
    {"tab", "AXTab"},
    {"tablist", "AXTabGroup"},
    {"list", "AXList"},
    {"listbox", "AXList"},
    {"listitem", "AXRow"},
    {"option", "AXRow"},
    {"tree", "AXOutline"},
    {"treeitem", "AXRow"},
    {"grid", "AXTable"},
    {"treegrid", "AXOutline"},
    {"table", "AXTable"},
    {"row", "AXRow"},
    {"cell", "AXCell"},
    {"gridcell", "AXCell"},
    {"columnheader", "AXCell"},
    {"rowheader", "AXCell"},
    {"heading", "AXHeading"},
    {"img", "AXImage"},
    {"toolbar", "AXToolbar"},
    {"dialog", "AXWindow"},
    {"alertdialog", "AXWindow"},
    {"navigation", "AXLandmarkNavigation"},
    {"banner", "AXLandmarkBanner"},
    {"main", "AXLandmarkMain"},
    {"complementary", "AXLandmarkComplementary"},
    {"contentinfo", "AXLandmarkContentInfo"},
};

const Table byName = {
    {"BUTTON", "AXButton"},
    {"SUMMARY", "AXButton"},
    {"TEXTAREA", "AXTextArea"},
    {"SELECT", "AXPopUpButton"},
    {"H1", "AXHeading"},
    {"H2", "AXHeading"},
    {"H3", "AXHeading"},
    {"H4", "AXHeading"},
    {"H5", "AXHeading"},
    {"H6", "AXHeading"},
    {"IMG", "AXImage"},
    {"SVG", "AXImage"},
    {"CANVAS", "AXImage"},
    {"VIDEO", "AXImage"},
    {"AUDIO", "AXImage"},
    {"UL", "AXList"},
    {"OL", "AXList"},
    {"LI", "AXRow"},
    {"TABLE", "AXTable"},
    {"TR", "AXRow"},
    {"TD", "AXCell"},
    {"TH", "AXCell"},
    {"PROGRESS", "AXProgressIndicator"},
    {"METER", "AXProgressIndicator"},
    {"DIALOG", "AXWindow"},
    {"NAV", "AXLandmarkNavigation"},
    {"MAIN", "AXLandmarkMain"},
    {"ASIDE", "AXLandmarkComplementary"},
};

const Table byType = {
    {"button", "AXButton"},
    {"submit", "AXButton"},
    {"reset", "AXButton"},
    {"image", "AXButton"},
    {"file", "AXButton"},
    {"checkbox", "AXCheckBox"},
    {"radio", "AXRadioButton"},
    {"range", "AXSlider"},
    {"password", "AXSecureTextField"},
    {"date", "AXDateField"},
    {"month", "AXDateField"},
    {"week", "AXDateField"},
    {"datetime-local", "AXDateField"},
    {"time", "AXTimeField"},
    {"color", "AXColorWell"},
};

bool isInEditor(const Document& page, int element) {
  for (int up = element; up >= 0; up = page.at(up).parent) {
    if (auto editable = page.attribute(up, "contenteditable")) return *editable != "false";
  }
  return false;
}

/// Many pages give the links of their scripts no address. One with a name is a place that others lead to.
bool isLink(const Document& page, int element) {
  if (page.attribute(element, "href") || takesPress(page, element)) return true;
  return !page.attribute(element, "name") && !page.attribute(element, "id") && !isInEditor(page, element);
}

/// A header or footer of an article or a section is none of the page.
bool isOfPage(const Document& page, int element) {
  for (int up = page.at(element).parent; up >= 0; up = page.at(up).parent) {
    const std::string_view name = page.at(up).name;
    for (std::string_view part : {"ARTICLE", "SECTION", "MAIN", "ASIDE", "NAV"}) {
      if (name == part) return false;
    }
  }
  return true;
}

}  // namespace

bool takesPress(const Document& page, int element) { return page.at(element).clickable && !isInEditor(page, element); }

std::string_view pageRole(const Document& page, int element) {
  const std::string_view name = page.at(element).name;
  if (name == "INPUT") {
    const std::string type = Base::lower(page.attribute(element, "type").value_or("text"));
    const std::string_view role = in(byType, type, "AXTextField");
    if (role != "AXTextField") return role;
  }
  if (std::optional<std::string_view> said = page.attribute(element, "role")) {
    const std::vector<std::string_view> words = Base::words(*said);
    const std::string_view role = words.empty() ? std::string_view() : in(writtenRoles, words.front());
    if (role == "AXTextField" && page.attribute(element, "aria-multiline") == "true") return "AXTextArea";
    if (!role.empty()) return role;
    if (!words.empty() && (words.front() == "presentation" || words.front() == "none")) return {};
  }
  if (name == "INPUT") return "AXTextField";
  if (name == "A") return isLink(page, element) ? "AXLink" : std::string_view();
  if (name == "HEADER") return isOfPage(page, element) ? "AXLandmarkBanner" : std::string_view();
  if (name == "FOOTER") return isOfPage(page, element) ? "AXLandmarkContentInfo" : std::string_view();
  if (name == "SELECT" &&
      (page.attribute(element, "multiple") || page.attribute(element, "size").value_or("1") != "1")) {
    return "AXList";
  }
  const std::string_view role = in(byName, name);
  if (!role.empty()) return role;
  if (auto editable = page.attribute(element, "contenteditable"); editable && *editable != "false") return "AXTextArea";
  return {};
}

std::string_view roleOf(std::string_view written) { return in(writtenRoles, written); }

bool isTextField(std::string_view role) {
  for (std::string_view each :
       {"AXTextField", "AXTextArea", "AXSecureTextField", "AXComboBox", "AXDateField", "AXTimeField"}) {
    if (role == each) return true;
  }
  return false;
}

bool isNamedByContents(std::string_view role) {
  for (std::string_view each :
       {"AXButton", "AXLink", "AXHeading", "AXTab", "AXMenuItem", "AXCheckBox", "AXSwitch", "AXRadioButton"}) {
    if (role == each) return true;
  }
  return false;
}

}  // namespace PlimBrowserEngine
