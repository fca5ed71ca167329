#include "PlimMCP/Acting/TypedInto.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/CellPlace.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Outline/Roles.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::FieldFocus;
using PlimTrails::TrailInto;
using PlimTrails::TrailSecret;

bool holdsPasswordField(const PlimCore::AXNode& node) {
  return PlimCore::traitsOf(node.role).secret || std::ranges::any_of(node.children, holdsPasswordField);
}

/// Also when nobody can tell.
bool showsPasswordField(CoreRunner& runner, const std::string& app) {
  try {
    const PlimCore::AXSnapshot snapshot = runner.observer->outline({.app = app});
    runner.observer->forget(snapshot.id);
    return holdsPasswordField(snapshot.root);
  } catch (const std::exception&) {
    return true;
  }
}

/// How much of a text may go into another field than one that shows it. Keys behind a Tab or Return may.
TrailSecret mayHide(std::string_view text, const std::optional<PlimCore::FocusedInput>& input, bool isTyped,
                    bool isInPage) {
  using PlimTrails::TrailParams::tells;
  // Of a page "other" is also said where a frame does not tell.
  const bool isTold = input && input->kind != FieldFocus::password && !(isInPage && input->kind == FieldFocus::other);
  if (!isTold) return tells(text) ? TrailSecret::all : TrailSecret::none;
  if (!isTyped) return TrailSecret::none;
  const bool breaksLines = !isInPage && !input->held;  // in a text of many lines
  const size_t end = std::min(text.find_first_of(breaksLines ? "\t" : "\t\n"), text.size());
  return tells(text.substr(end)) ? TrailSecret::behindTab : TrailSecret::none;
}

/// An element on which keys act, and whether it lies in a dialog of its window.
struct Control {
  const PlimCore::AXNode* node;
  bool isInDialog;
};

/// In reading order. `focused` becomes the place of the one that has the keyboard, or of the next one.
void gatherControls(const PlimCore::AXNode& node, bool isInDialog, std::vector<Control>& controls,
                    std::optional<size_t>& focused) {
  constexpr std::string_view places[] = {"AXCell", "AXRow", "AXList", "AXTable", "AXOutline"};
  if (node.focused) focused = controls.size();
  const bool isPlace = std::ranges::find(places, node.role) != std::end(places);
  if (PlimCore::traitsOf(node.role).control && !isPlace && node.enabled != false) {
    controls.push_back({&node, isInDialog});
  }
  for (const PlimCore::AXNode& child : node.children) {
    gatherControls(child, isInDialog || child.role == "AXWindow" || child.role == "AXSheet", controls, focused);
  }
}

bool isPressed(std::string_view role) {
  constexpr std::string_view pressed[] = {"AXButton",   "AXLink",        "AXCheckBox", "AXMenuButton",
                                          "AXMenuItem", "AXRadioButton", "AXTab"};
  return std::ranges::find(pressed, role) != std::end(pressed);
}

/// The button before that one, or else behind it.
std::string besideIn(const std::vector<Control>& controls, size_t at) {
  auto isButton = [](const Control& each) { return each.node->role == "AXButton" && !each.node->label.empty(); };
  auto before = std::find_if(controls.rend() - static_cast<ptrdiff_t>(at), controls.rend(), isButton);
  if (before != controls.rend()) return " beside " + before->node->label;
  auto behind = std::find_if(controls.begin() + static_cast<ptrdiff_t>(std::min(at + 1, controls.size())),
                             controls.end(), isButton);
  return behind == controls.end() ? "" : " beside " + behind->node->label;
}

/// What has the keyboard there.
PlimCore::AXFocus focusIn(CoreRunner& runner, const std::string& app) {
  if (PlimCore::PlimBrowser::names(app)) {
    return {.element = runner.observer->inPage(std::string(PlimCore::ElementID::focused), app)};
  }
  const std::optional<PlimCore::Glance> now = runner.observer->quickGlance(std::nullopt);
  return now ? now->focus : PlimCore::AXFocus();
}

/// Whether the texts hold all the wanted ones in that order.
bool holdsInOrder(const std::vector<std::string>& texts, const std::vector<std::string>& wanted) {
  auto at = texts.begin();
  return std::ranges::all_of(wanted, [&](const std::string& each) {
    at = std::find(at, texts.end(), each);
    if (at == texts.end()) return false;
    at++;
    return true;
  });
}

/// The place of the cursor in a text of many lines and its document, as `TrailInto::keys`; in a spreadsheet the
/// document with its sheet alone. Missing in other fields, in an empty text, and where agents may not read it.
std::optional<std::vector<std::string>> cursorPlace(CoreRunner& runner, const std::string& app,
                                                    const PlimCore::AXFocus& focus) {
  if (!focus.element) return std::nullopt;
  const std::string document = TrailInto::documentIn(focus.window.value_or(""));
  const bool isCell = focus.element->role == "AXCell" && PlimCore::isCellPlace(focus.element->label);
  if (!isCell && focus.element->role != "AXTextArea") return std::nullopt;
  const std::optional<PlimCore::TextCursor> cursor = runner.observer->textCursor(app);
  if (isCell) return std::vector{cursor && !cursor->sheet.empty() ? document + ", " + cursor->sheet : document};
  if (!cursor) return std::nullopt;
  const bool isAll = !cursor->selected.empty() && runner.observer->isEmptyText(app) == true;
  const std::optional<std::string> place = isAll ? "all of the text" : cursor->place();
  if (!place || runner.filter.hide(*place, PlimCore::TextSource::result) != *place) return std::nullopt;
  if (!cursor->isAtEnd()) return std::vector{*place, document};
  return std::vector<std::string>{*place, cursor->beginsLine() ? "on a new line" : "not on a new line", document};
}

/// What keys go to, as `TrailInto::keys`: what has the keyboard, and as many more as they step on to. Missing in the
/// cells of a table.
std::optional<std::vector<std::string>> keysGoTo(CoreRunner& runner, const std::string& app, size_t steps) {
  const PlimCore::AXFocus focus = focusIn(runner, app);
  const std::optional<PlimCore::AXNode>& focused = focus.element;
  if (!focused) return std::nullopt;
  const bool isInPage = PlimCore::PlimBrowser::names(app);
  const bool isOfDocument = focused->role == "AXTextArea" || focused->role == "AXCell";
  if (isOfDocument && !isInPage) return cursorPlace(runner, app, focus);
  const bool isLine = PlimTrails::TrailAfter{.focusedRole = focused->role}.isInLine();
  const bool staysOn = focused->role == "AXTextArea" && steps > 0;
  if (!isLine && !staysOn && !isPressed(focused->role)) return std::nullopt;
  if (isLine && steps == 0) return std::vector{focused->role + " " + focused->label};

  const PlimCore::AXSnapshot snapshot = runner.observer->outline({.app = app});
  runner.observer->forget(snapshot.id);
  std::vector<Control> controls;
  std::optional<size_t> at;
  gatherControls(snapshot.root, false, controls, at);
  if (!at || *at >= controls.size()) return std::nullopt;
  std::vector<std::string> keys;
  for (size_t i = *at; i <= *at + steps; i++) {
    const Control* each = i < controls.size() ? &controls[i] : nullptr;
    keys.push_back(each ? each->node->role + " " + each->node->label + (each->isInDialog ? " in a dialog" : "") : "");
  }
  // A question has the same button as what asks it, as "Delete", but not the same beside it.
  if (steps == 0) keys.front() += besideIn(controls, *at);
  return keys;
}

/// What stands in the field of one line that has the keyboard; empty in others. Some file managers have a text of many
/// lines for the name under an icon, and select what is to be written over.
std::string textInLine(CoreRunner& runner, const std::string& app) {
  const std::optional<PlimCore::AXNode> focused = focusIn(runner, app).element;
  if (focused && PlimTrails::TrailAfter{.focusedRole = focused->role}.isInLine()) return focused->value.value_or("");
  if (!focused || focused->role != "AXTextArea" || PlimCore::PlimBrowser::names(app)) return "";
  const std::optional<PlimCore::TextCursor> cursor = runner.observer->textCursor(app);
  const std::string text = cursor ? cursor->before + cursor->selected + cursor->behind : "";
  return cursor && !cursor->selected.empty() && text.find('\n') == text.npos ? text : "";
}

/// The folder of a dialog for files, where the keyboard is in its field for the name.
std::optional<std::string> folderNow(CoreRunner& runner, const std::string& app) {
  if (PlimCore::PlimBrowser::names(app)) return std::nullopt;
  const PlimCore::AXFocus focus = focusIn(runner, app);
  const std::optional<PlimCore::AXNode>& focused = focus.element;
  if (focus.windows < 2) return std::nullopt;  // a dialog stands beside the program's own
  if (!focused || !PlimTrails::TrailAfter{.focusedRole = focused->role}.isInLine()) return std::nullopt;
  const PlimCore::AXSnapshot snapshot = runner.observer->outline({.app = app});
  runner.observer->forget(snapshot.id);
  const auto folder = PlimTrails::TrailForm::folderIn(PlimTrails::TrailNode::of(snapshot.root));
  const bool isShown = folder && runner.filter.hide(*folder, PlimCore::TextSource::result) == *folder;
  return isShown ? folder : std::nullopt;
}

/// How often the text goes on to another field.
size_t tabsIn(std::string_view text) { return static_cast<size_t>(std::ranges::count(text, '\t')); }

/// Other keys press nothing, and change nothing at the cursor of a text.
std::optional<TypedInto> lookAtKey(CoreRunner& runner, const PlimCore::KeyCombo& combo, const std::string& app) {
  const PlimCore::KeyMeaning key = PlimCore::meaningOf(combo);
  const bool changes = key.deletes || key.copies || key.pastes || key.leavesField;
  if (!key.presses && !changes) return std::nullopt;
  TypedInto typed;
  typed.into.keys = key.presses ? keysGoTo(runner, app, 0) : cursorPlace(runner, app, focusIn(runner, app));
  if (key.presses) typed.into.folder = folderNow(runner, app);
  return typed.into.keys ? std::optional(std::move(typed)) : std::nullopt;
}

}  // namespace

std::optional<bool> isTicked(const CoreRunner& runner, const std::string& app, std::vector<std::string> path) {
  if (!runner.observer || path.size() < 2) return std::nullopt;
  const std::string item = std::move(path.back());
  path.pop_back();
  try {
    for (const PlimCore::MenuEntry& each : runner.observer->menus(app, path)) {
      if (!each.path.empty() && each.path.back() == item) return each.on;
    }
  } catch (const std::exception&) {
    // Some menus have no items before they open.
  }
  return std::nullopt;
}

std::optional<TypedInto> lookWhere(CoreRunner& runner, const Action& action, const std::optional<std::string>& app) {
  const auto* type = action.as<Action::Type>();
  const auto* set = action.as<Action::SetValue>();
  const auto* key = action.as<Action::Key>();
  if (key && runner.trails && runner.observer && app) {
    try {
      return lookAtKey(runner, key->combo, *app);
    } catch (const std::exception&) {
      return std::nullopt;
    }
  }
  if (const auto* menu = action.as<Action::Menu>(); menu && runner.trails && app) {
    const std::optional<bool> ticked = isTicked(runner, *app, menu->path);
    return ticked ? std::optional(TypedInto{.wasTicked = ticked}) : std::nullopt;
  }
  if (!type && !(set && set->element == PlimCore::ElementID::focused)) return std::nullopt;
  if (!runner.trails || !runner.observer || !app) return std::nullopt;
  TypedInto typed;
  std::optional<PlimCore::FocusedInput> input;
  try {
    input = runner.observer->focusedInput(*app);
    if (type) typed.into.empty = runner.observer->isEmptyText(*app);
    typed.into.keys = keysGoTo(runner, *app, type ? tabsIn(type->text) : 0);
    if (type && type->text.ends_with('\n')) typed.into.folder = folderNow(runner, *app);
    if (input && input->kind == FieldFocus::text && input->held != 0) typed.held = textInLine(runner, *app);
  } catch (const std::exception&) {
    // A page that is held up tells nothing; the action itself says why.
  }
  // Wherever the cursor is, all of the document is replaced.
  if (set && typed.into.keys && TrailInto::isDocument(typed.into.keys->back())) {
    typed.into.keys = std::vector{typed.into.keys->back()};
  }
  // An empty cell may be one of a new document, which is numbered and no file yet.
  if (typed.into.empty == true && typed.into.keys && TrailInto::isDocument(typed.into.keys->front()) &&
      typed.into.keys->front().find('.') == std::string::npos) {
    typed.into.keys.reset();
  }
  if (input) typed.into.field = input->kind;
  if (input && input->held > 0 && typed.into.empty == false) typed.into.held = input->held;
  typed.secret = mayHide(type ? type->text : set->value, input, type, PlimCore::PlimBrowser::names(*app));
  const bool isPassword = input && input->kind == FieldFocus::password;
  typed.isNearPassword = isPassword || (typed.secret != TrailSecret::none && showsPasswordField(runner, *app));
  const PlimCore::Actor* agent = PlimCore::Actor::current.get();
  typed.seen = runner.seen.lastOf(agent ? agent->identity().value_or("") : "", *app);
  return typed;
}

TrailSecret secretIn(CoreRunner& runner, const TypedInto& typed, const std::optional<std::string>& app) {
  if (typed.secret == TrailSecret::none || typed.isNearPassword) return typed.secret;
  return !app || showsPasswordField(runner, *app) ? typed.secret : TrailSecret::none;
}

void waitForText(CoreRunner& runner, const std::string& app, const PlimTrails::TrailInto& into) {
  if (!runner.observer) return;
  if (into.keys && !into.keys->empty()) {
    auto goThere = [&] {
      const auto now = keysGoTo(runner, app, into.keys->size() - 1);
      return now && holdsInOrder(*now, *into.keys);
    };
    if (!Base::within(runner.policy.trailFindWait, runner.policy.trailReadStep, goThere)) {
      throw ToolFailure("changed", "keys would go to something else than when the trail was kept, which was " +
                                       Base::joined(*into.keys, ", ") + ". Nothing was sent");
    }
  }
  std::optional<std::string> folder;
  auto isThere = [&] {
    folder = folderNow(runner, app);
    return folder == into.folder;
  };
  if (into.folder && !Base::within(runner.policy.trailFindWait, runner.policy.trailReadStep, isThere)) {
    throw ToolFailure("changed", fmt::format("the dialog shows the folder \"{}\", and showed \"{}\" when the trail was "
                                             "kept. Nothing was sent: choose that folder, or give the whole path",
                                             folder.value_or("?"), *into.folder));
  }
  auto holdsIt = [&] { return TrailInto::holds(textInLine(runner, app), *into.text); };
  if (into.text && !Base::within(runner.policy.trailFindWait, runner.policy.trailReadStep, holdsIt)) {
    throw ToolFailure("changed", fmt::format("the field does not hold \"{}\", in whose place this text went when the "
                                             "trail was kept. Nothing was typed",
                                             *into.text));
  }
  if (into.empty != true && !into.held) return;
  if (into.empty != true) {
    auto holds = [&] {
      const auto input = runner.observer->focusedInput(app);
      return input && input->held == into.held;
    };
    if (Base::within(runner.policy.trailFindWait, runner.policy.trailReadStep, holds)) return;
    throw ToolFailure("not_empty",
                      "the field holds another text than the one that this was typed behind when the trail was kept. "
                      "Nothing was typed: set its whole value with set_value");
  }
  const bool isEmpty = Base::within(runner.policy.trailFindWait, runner.policy.trailReadStep,
                                    [&] { return runner.observer->isEmptyText(app) == true; });
  if (isEmpty) return;
  const std::optional<PlimCore::Glance> now = runner.observer->quickGlance(std::nullopt);
  const std::optional<std::string> window = now && now->focus.bundleID == app ? now->focus.window : std::nullopt;
  throw ToolFailure("not_empty",
                    fmt::format("{} is not known to be empty, as the text was that this was typed into when the trail "
                                "was kept. Nothing was typed: open an empty one first, then run the trail again",
                                window ? "the text in the window \"" + *window + "\"" : "the text in " + app));
}

}  // namespace PlimMCP
