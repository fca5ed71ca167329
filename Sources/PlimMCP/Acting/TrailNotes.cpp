#include "PlimMCP/Acting/TrailNotes.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/CellPlace.h"
#include "PlimCore/Outline/Roles.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Acting/TrailDoor.h"

namespace PlimMCP {

using PlimCore::Action;
using PlimCore::ElementID;
using PlimTrails::TrailStart;
using PlimTrails::TrailStep;
using PlimTrails::TrailTarget;

void TrailBook::note(const std::string& caller, const PlimTrails::TrailPolicy& policy,
                     const std::function<void(PlimTrails::TrailRecorder&)>& change) {
  Base::Monitor::Hold hold(monitor_);
  auto its = std::ranges::find(recorders_, caller, &Recorded::first);
  if (its == recorders_.end()) its = recorders_.emplace(its, caller, policy);
  recorders_.splice(recorders_.end(), recorders_, its);
  if (recorders_.size() > most) recorders_.pop_front();
  change(recorders_.back().second);
}

std::optional<PlimTrails::TrailRecorder> TrailBook::of(const std::string& caller) const {
  Base::Monitor::Hold hold(monitor_);
  const auto found = std::ranges::find(recorders_, caller, &Recorded::first);
  return found == recorders_.end() ? std::nullopt : std::optional(found->second);
}

std::string TrailApps::plain(const std::string& app) {
  return PlimCore::PlimBrowser::names(app) ? std::string(PlimCore::PlimBrowser::bundleID) : app;
}

std::optional<std::string> TrailApps::plain(const std::optional<std::string>& app) {
  return app ? std::optional(plain(*app)) : std::nullopt;
}

bool TrailApps::lasts(const std::string& app) { return !app.starts_with("pid "); }

std::optional<PlimTrails::TrailAfter> TrailApps::after(const JSON& answer) {
  const JSON* after = answer["after"];
  const auto app = after ? after->textAt("bundle_id") : std::nullopt;
  if (!app) return std::nullopt;
  PlimTrails::TrailAfter result{.app = plain(*app)};
  if (const auto focused = after->textAt("focused")) {
    std::vector<std::string_view> words = Base::split(*focused, ' ');
    if (!words.empty()) result.focusedRole = words.front();
  }
  return result;
}

namespace {

bool hasList(const std::string& role) { return role == "AXComboBox" || role == "AXPopUpButton"; }

bool isEntry(const std::string& role) {
  constexpr std::string_view entries[] = {"AXCell", "AXRow", "AXMenuItem", "AXRadioButton"};
  return std::ranges::find(entries, role) != std::end(entries);
}

/// Whether it may hold a number or date that keys count up and down from where it stands.
bool mayCount(const std::string& role) {
  constexpr std::string_view counted[] = {"AXTextField", "AXSlider",    "AXIncrementor",
                                          "AXStepper",   "AXDateField", "AXTimeField"};
  return std::ranges::find(counted, role) != std::end(counted);
}

bool isCounted(const PlimCore::AXNode& element) {
  const std::u32string value = Base::codePoints(element.value.value_or(""));
  return mayCount(element.role) && std::ranges::any_of(value, Base::isNumber) &&
         std::ranges::none_of(value, Base::isLetter);
}

/// The element's name. Spreadsheets call their cells by their places, as "B3": a trail may begin in any.
std::optional<std::string> nameOf(const PlimCore::AXNode& element) {
  const std::string& name = element.label;
  const bool isPlace = element.role == "AXCell" && PlimCore::isCellPlace(name);
  return name.empty() || isPlace ? std::nullopt : std::optional(name);
}

}  // namespace

std::optional<PlimTrails::TrailAfter> TrailApps::look(const CoreRunner& runner, const std::string& app) {
  if (!runner.observer) return std::nullopt;
  // A page has the keyboard of its own tab, all else shares the one of the screen.
  const bool isPage = PlimCore::PlimBrowser::names(app);
  PlimCore::AXFocus focus{.bundleID = app};
  if (isPage) {  // its focus comes with its news, which the agent has yet to hear
    focus.element = runner.observer->inPage(std::string(ElementID::focused), app);
  } else {
    focus = runner.observer->settledFocus(std::nullopt, std::nullopt).value_or(PlimCore::AXFocus());
  }
  if (!focus.bundleID) return std::nullopt;
  PlimTrails::TrailAfter result{.app = plain(*focus.bundleID)};
  if (!focus.element) return result;
  const PlimCore::AXNode& element = *focus.element;
  result.focusedRole = element.role;
  result.focused = nameOf(element);
  if (hasList(element.role) || isCounted(element)) result.chosen = element.value;
  if (isEntry(element.role)) result.chosen = result.focused;
  return result;
}

namespace {

void hide(PlimTrails::TrailNode& node, PlimCore::TextSource& source, const PlimCore::SecretFilter& filter) {
  source.role = node.role;
  if (!node.label.empty()) node.label = filter.hide(node.label, source);
  if (node.value) node.value = filter.hide(*node.value, source);
  for (PlimTrails::TrailNode& child : node.children) hide(child, source, filter);
}

}  // namespace

PlimTrails::TrailNode shownTree(const PlimCore::AXSnapshot& snapshot, const PlimCore::SecretFilter& filter) {
  auto root = PlimTrails::TrailNode::of(snapshot.root);
  PlimCore::TextSource source = PlimCore::TextSource::element({}, snapshot.place());
  hide(root, source, filter);
  return root;
}

namespace {

/// Why an action cannot be played again.
struct NotKept {
  std::string why;
};

const NotKept gone{"its element's snapshot is gone"};

/// The argument that names the action's element, with the element's id.
struct Aim {
  std::string argument;
  std::string element;
};

std::optional<Aim> aimOf(const Action& action) {
  if (auto* click = action.as<Action::Click>()) {
    if (auto* element = click->at.element()) return Aim{"target", element->id};
    throw NotKept{"a point, not an element: observe or find gives the element, which a trail can find again"};
  }
  auto* set = action.as<Action::SetValue>();
  if (set && set->element != ElementID::focused) return Aim{"element", set->element};
  return std::nullopt;
}

/// The call's arguments without what only counted at that moment.
JSON::Object lasting(const JSON::Object& arguments, const Action& action) {
  JSON::Object kept = arguments;
  for (const char* key : {"observe", "summary", "look", "target", "element"}) kept.erase(key);
  auto* set = action.as<Action::SetValue>();
  if (set && set->element == ElementID::focused) kept["element"] = ElementID::focused;
  for (const char* key : {"app", "bundle_id"}) {
    if (const auto app = kept.textAt(key)) kept[key] = TrailApps::plain(*app);
  }
  return kept;
}

/// The window that the element is in: a search may have looked through several that show the same.
PlimTrails::TrailNode windowOf(PlimTrails::TrailNode screen, int64_t handle) {
  for (PlimTrails::TrailNode& each : screen.children) {
    if (each.role == PlimTrails::TrailForm::window && PlimTrails::TrailWalk(each).find(handle)) return std::move(each);
  }
  return screen;
}

/// The row around an element, as agents may see it. Its words are kept one by one, by which no filter would know a
/// secret.
std::optional<PlimTrails::TrailRowSeen> rowOf(const PlimTrails::TrailNode& screen, int64_t handle,
                                              const PlimCore::AXSnapshot& snapshot,
                                              const PlimCore::SecretFilter& filter) {
  const PlimTrails::TrailWalk walk(screen);
  const std::optional<size_t> at = walk.find(handle);
  if (!at) throw gone;
  const auto row = PlimTrails::TrailRows::around(walk, *at);
  if (!row) return row;
  PlimTrails::TrailNode shown = walk[row->at];
  PlimCore::TextSource source = PlimCore::TextSource::element({}, snapshot.place());
  hide(shown, source, filter);
  if (shown == walk[row->at]) return row;
  const PlimTrails::TrailNode whole = windowOf(shownTree(snapshot, filter), handle);
  return PlimTrails::TrailRows::around(PlimTrails::TrailWalk(whole), *at);
}

/// What a press makes of a switch. A radio button stays on however often it is pressed.
std::optional<bool> turnsOn(const Action& action, const PlimCore::AXNode* element) {
  auto* click = action.as<Action::Click>();
  if (!click || click->count != 1 || click->button != PlimCore::MouseButton::left) return std::nullopt;
  if (!element || !PlimCore::isToggle(*element) || element->role == "AXRadioButton") return std::nullopt;
  if (element->value != "0" && element->value != "1") return std::nullopt;
  return element->value == "0";
}

/// All that a window says, in one row below it.
std::shared_ptr<const PlimTrails::TrailNode> textsOf(const PlimTrails::TrailNode& window) {
  const PlimTrails::TrailWalk walk(window);
  PlimTrails::TrailNode all;
  for (size_t i = 0; i < walk.size(); i++) {
    const PlimTrails::TrailNode& each = walk[i];
    all.children.push_back({each.handle, each.role, each.label, each.value, each.identifier, {}});
  }
  return std::make_shared<const PlimTrails::TrailNode>(std::move(all));
}

/// Finds the action's element, and the application that it lies in. Gives what is around it. Throws NotKept.
PlimTrails::TrailSeen takeElement(TrailStep& step, const Aim& aim, const Action& action, const CoreRunner& runner,
                                  const PlimTrails::TrailPolicy& policy) {
  std::optional<ElementID> id = ElementID::parse(aim.element);
  std::optional<SnapshotBook::Element> found = id ? runner.seen.element(*id) : std::nullopt;
  if (!found) throw gone;
  const PlimTrails::TrailNode screen = windowOf(PlimTrails::TrailNode::of(found->snapshot->root), id->handle);
  std::optional<PlimTrails::TrailRowSeen> row = rowOf(screen, id->handle, *found->snapshot, runner.filter);
  if (row && !row->isTold) {
    throw NotKept{"no word tells its row from the others, so that a run could press another one"};
  }
  auto locator = PlimTrails::TrailLocator::make(id->handle, screen, policy, row);
  if (!locator) throw gone;
  const PlimTrails::TrailMatch match = locator->find(screen, policy);
  if (const auto* many = std::get_if<PlimTrails::TrailMatch::Many>(&match.value); many && locator->findable()) {
    throw NotKept{fmt::format("{} elements fit its {}, so that a run would press none", many->count, locator->role)};
  }
  step.target = TrailTarget{aim.argument, std::move(*locator), turnsOn(action, found->snapshot->root.find(id->handle))};
  step.app = TrailApps::plain(found->snapshot->bundleID);
  return {.row = std::move(row),
          .element = aim.element,
          .fields = PlimTrails::TrailForm::before(screen, id->handle),
          .offer = PlimTrails::TrailForm::offerAt(screen, id->handle),
          .window = textsOf(screen)};
}

/// A step of a trail with what was seen of it.
struct Noted {
  TrailStep step;
  PlimTrails::TrailSeen seen = {};
};

/// Keys hand the keyboard on by the order of the fields, and choose from a list by its order: both may be others by
/// then.
void noteKeys(TrailStep& step, const Action& action, const CoreRunner& runner, const std::optional<std::string>& app) {
  const auto* type = action.as<Action::Type>();
  const PlimCore::KeyMeaning key = PlimCore::meaningOf(action);
  auto types = [&](char sign) { return type && type->text.find(sign) != std::string::npos; };
  const bool moves = key.leavesField || types('\t');
  const std::string role = step.after ? step.after->focusedRole.value_or("") : "";
  const bool chooses =
      ((action.as<Action::Key>() || types('\n')) && (hasList(role) || isEntry(role))) || (key.moves && mayCount(role));
  if (!app || !step.after || (!moves && !chooses)) return;
  const std::optional<PlimTrails::TrailAfter> now = TrailApps::look(runner, *app);
  if (!now || now->focusedRole != step.after->focusedRole) return;
  if (moves) step.after->focused = now->focused;
  if (chooses) step.after->chosen = now->chosen;
}

/// Whether the key deletes something that the application does not name, as file managers do with their icons.
bool deletesUntold(const Action& action, const PlimTrails::TrailStep& step) {
  const std::string role = step.after ? step.after->focusedRole.value_or("") : "";
  return PlimCore::meaningOf(action).deletes && (role == "AXGroup" || role == "AXUnknown");
}

/// The call as a step of a trail. Throws NotKept.
Noted stepOf(const CoreRunner& runner, const Call& call, const Action& action, const std::optional<std::string>& app,
             const ToolResult& done, const PlimTrails::TrailPolicy& policy) {
  if (!policy.keptTools.contains(call.tool)) throw NotKept{"not kept in trails"};
  const std::optional<Aim> aim = aimOf(action);
  const JSON::Object arguments = lasting(call.arguments, action);

  Noted noted{{.tool = call.tool}};
  TrailStep& step = noted.step;
  for (const auto& [key, value] : arguments) {
    auto seen = [](const std::string& text) { return text.find("{{secret:") != std::string::npos; };
    if (std::ranges::any_of(PlimTrails::strings(value), seen)) {
      throw NotKept{"it holds a {{secret:…}} only this session can fill; {{vault:name}} or a param can be kept"};
    }
    step.arguments.emplace(key, value);
  }
  if (aim) {
    noted.seen = takeElement(step, *aim, action, runner, policy);
  }
  if (!step.app) step.app = TrailApps::plain(app);
  if (!step.app) step.app = arguments.textAt("bundle_id");
  if (step.app && !TrailApps::lasts(*step.app)) throw NotKept{std::string(TrailApps::nameless)};
  // What another application shows then says nothing about this step.
  std::optional<PlimTrails::TrailAfter> after = TrailApps::after(done.structured);
  if (after && after->app == step.app) step.after = std::move(after);
  if (deletesUntold(action, step))
    throw NotKept{"nothing tells what it deletes, so that a run could delete another one"};
  noteKeys(step, action, runner, app);
  return noted;
}

/// How much of the text may be a password.
PlimTrails::TrailSecret secretOf(CoreRunner& runner, const TrailStep& step, const std::optional<TypedInto>& typed,
                                 const std::optional<std::string>& app) {
  using enum PlimTrails::TrailSecret;
  if (typed) return secretIn(runner, *typed, app);
  return step.target && PlimCore::traitsOf(step.target->locator.role).secret ? all : none;
}

}  // namespace

void noteForTrails(CoreRunner& runner, const Call& call, const Action& action, const std::optional<std::string>& app,
                   const std::optional<TypedInto>& typed, const ToolResult& done) {
  if (!runner.trails || done.isError) return;
  const auto policy = PlimTrails::TrailPolicy::of(runner.policy);
  const std::string& caller = call.caller.identity;
  try {
    Noted noted = stepOf(runner, call, action, app, done, policy);
    TrailStep& step = noted.step;
    std::optional<TrailStart> start = step.app ? std::optional(TrailStart{*step.app, {}}) : std::nullopt;
    if (typed && typed->wasTicked) {
      const std::optional<bool> ticked = isTicked(runner, app.value_or(""), action.as<Action::Menu>()->path);
      if (ticked != typed->wasTicked) step.turnsOn = ticked;
    } else if (typed) {
      step.into = typed->into;
    }
    // A text of many lines may have grown since.
    if (step.into && !(step.after && step.after->isInLine())) step.into->held.reset();
    noted.seen.secret = secretOf(runner, step, typed, app);
    if (typed) noted.seen.held = typed->held;
    if (typed && typed->seen) noted.seen.window = textsOf(PlimTrails::TrailNode::of(typed->seen->root));
    runner.trails->book.note(caller, policy, [&](auto& recorder) {
      recorder.note(std::move(step), std::move(start), std::move(noted.seen));
    });
  } catch (const NotKept& not_) {
    runner.trails->book.note(caller, policy, [&](auto& recorder) { recorder.noteUnkept(call.tool, not_.why); });
  }
}

}  // namespace PlimMCP
