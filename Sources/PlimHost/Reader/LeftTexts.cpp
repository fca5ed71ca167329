#include "PlimHost/Reader/LeftTexts.h"

#include <algorithm>
#include <string_view>

#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/PageScripts.h"

namespace plim_host {
namespace {

using PlimCore::Action;

/// Whether a field of one line keeps the keyboard, and nothing is done with what it holds.
bool staysInLine(const PlimCore::KeyMeaning& key) { return key.edits && !key.enters && !key.leavesField; }

bool isLine(const Desktop::Properties& its) {
  const std::string& role = its.ownRole();
  return role == "AXTextField" || role == "AXComboBox";
}

/// Whether a text is one that the program itself acts on: in no document, and in no page of the web.
bool isForProgram(AXReader& reader, const Desktop::Element& element, const std::string& text) {
  if (text.find_first_of("/:.") == std::string::npos) return false;  // it names nothing
  if (reader.accessibility().readContents(element).ownRole() == "AXTextArea") return false;
  return !isOfWeb(pageOf(reader, element));
}

/// What stands in a field of one line; empty for all else.
std::string lineIn(AXReader& reader, const Desktop::Element& element) {
  const Desktop::Properties its = reader.accessibility().readContents(element);
  return isLine(its) ? its.value.value_or("") : "";
}

}  // namespace

std::vector<std::string> textsLeft(AXReader& reader, const Action& action,
                                   const std::vector<Desktop::Element>& fields) {
  const Desktop::Element& on = fields.back();
  Desktop::Element field = fields.front();
  std::vector<std::string> texts;
  if (const auto* set = action.as<Action::SetValue>()) {
    if (isForProgram(reader, on, set->value)) texts.push_back(set->value);
    const std::optional<Desktop::Element> focused = focusedElement(reader, reader.owner(on).id);
    if (!focused || *focused == on) return texts;
    field = *focused;
  }
  std::string typed;
  if (const auto* type = action.as<Action::Type>()) {
    const size_t end = type->text.find_first_of("\t\r\n");
    if (end == std::string::npos) return {};
    typed = type->text.substr(0, end);
    if (isForProgram(reader, field, typed)) texts.push_back(typed);
  }
  const auto* key = action.as<Action::Key>();
  const PlimCore::KeyMeaning meaning = PlimCore::meaningOf(action);
  const bool mayStay = key ? staysInLine(meaning) : action.as<Action::Click>() && on == field;
  const bool chooses = key && !meaning.presses;  // in a list, where no field is
  if (mayStay && (chooses || isLine(reader.accessibility().readContents(field)))) return {};
  const std::string held = lineIn(reader, field) + typed;
  texts.push_back(isForProgram(reader, field, held) ? held : "");
  return texts;
}

}  // namespace plim_host
