#include "PlimCore/Admission/ActionCheck.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

/// The key in lower case when its press is checked.
std::optional<std::string> checkedKey(const Action& action) {
  constexpr std::array<std::string_view, 6> keys = {"escape", "esc", "return", "enter", "space", "tab"};
  auto* press = action.as<Action::Key>();
  if (!press || !press->combo.modifiers.empty()) return std::nullopt;
  std::string key = Base::lower(press->combo.key);
  return std::ranges::find(keys, key) == keys.end() ? std::nullopt : std::optional(key);
}

bool isPopUp(const std::optional<AXNode>& node) {
  constexpr std::array<std::string_view, 5> roles = {"AXPopUpButton", "AXMenuButton", "AXComboBox", "AXMenu",
                                                     "AXMenuItem"};
  return node && std::ranges::find(roles, node->role) != roles.end();
}

/// What counts of an element: not its handle, place, actions and children.
auto factsOf(const AXNode& node) {
  return std::tie(node.role, node.label, node.value, node.enabled, node.selected, node.focused);
}

bool sameFacts(const std::optional<AXNode>& a, const std::optional<AXNode>& b) {
  return a && b ? factsOf(*a) == factsOf(*b) : !a && !b;
}

std::optional<AXNode::Rect> frameOf(const std::optional<AXNode>& node) { return node ? node->frame : std::nullopt; }

}  // namespace

bool ActionCheck::applies(const Action& action) {
  return action.as<Action::Click>() || action.as<Action::Drag>() || checkedKey(action);
}

bool ActionCheck::same(const Glance& a, const Glance& b) {
  auto front = [](const AXFocus& focus) { return std::tie(focus.bundleID, focus.app, focus.window, focus.windows); };
  return a.window == b.window && front(a.focus) == front(b.focus) && sameFacts(a.focus.element, b.focus.element) &&
         sameFacts(a.target, b.target) && frameOf(a.target) == frameOf(b.target);
}

bool ActionCheck::alreadyOn(const AXNode& node) {
  return node.selected || (node.role == "AXRadioButton" && node.value == "1");
}

std::optional<std::string> ActionCheck::unchanged(const Action& action, const Glance& before, const Glance& after) {
  if (!applies(action) || !before.answered || !after.answered || !same(before, after)) return std::nullopt;
  const std::optional<AXNode>& target = before.target;
  if (action.as<Action::Click>() && target && alreadyOn(*target)) {
    return "the target" + (target->label.empty() ? "" : " (" + target->label + ")") +
           " was already selected before the click, so it is in the state the click asks for; nothing else changed";
  }
  std::string note =
      std::string("nothing the check reads changed (the focus, the window's controls, the app's windows") +
      (target ? ", the target" : "") +
      "); if this should have changed something, it may not have taken: look before repeating it";
  if (isPopUp(target) || isPopUp(before.focus.element)) {
    return note +
           ". A native pop-up menu ignores clicks on its items: open it, then choose with key down or up and return";
  }
  std::optional<std::string> key = checkedKey(action);
  if (key == "escape" || key == "esc") {
    note += ". If a menu or pop-up was open, it may still be: status or a screenshot shows it";
  }
  return note;
}

}  // namespace PlimCore
