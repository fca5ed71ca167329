#include <algorithm>
#include <limits>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimMCP/Tools/ToolArguments.h"
#include "PlimMCP/Tools/VaultArguments.h"

namespace PlimMCP::ToolArguments {
namespace {

using PlimCore::Action;
using PlimCore::ActionName;
using PlimCore::ElementID;
using PlimCore::KeyCombo;
using PlimCore::MouseButton;
using PlimCore::Target;
using PlimCore::WindowCommand;

/// Reads the targets of one call; their points all come from one screenshot.
class Targets {
 public:
  explicit Targets(const JSON::Object& arguments) : arguments_(arguments) {}

  Target read(std::string_view key) {
    const JSON* value = arguments_.find(key);
    if (value && value->object()) return read(key, *value->object());
    std::optional<std::string> element = arguments_.textAt(key);
    if (!element && key == "target") element = arguments_.textAt("element");
    if (!element) refuse(key, R"( is required: {"element": "s3.e17"}, or {"x", "y", "screenshot_id"})");
    return this->element(key, *element);
  }

  const std::optional<std::string>& screenshot() const { return screenshot_; }

 private:
  [[noreturn]] static void refuse(std::string_view key, const char* why) {
    throw ArgumentError(std::string(key) + why);
  }

  static Target element(std::string_view key, const std::string& id) {
    if (!ElementID::parse(id)) refuse(key, ".element is an id from observe, like s3.e17");
    return {Target::Element{id}};
  }

  Target read(std::string_view key, const JSON::Object& target) {
    if (const auto id = target.textAt("element")) return element(key, *id);
    const JSON* x = target.find("x");
    const JSON* y = target.find("y");
    if (!x || !x->number() || !y || !y->number()) refuse(key, " needs element, or x and y with screenshot_id");
    const std::optional<std::string> shot = target.textAt("screenshot_id");
    if (!shot) refuse(key, " needs the screenshot_id its x and y came from");
    if (screenshot_ && *screenshot_ != *shot) throw ArgumentError("both points must come from one screenshot");
    screenshot_ = shot;
    return {Target::Point{*x->number(), *y->number()}};
  }

  const JSON::Object& arguments_;
  std::optional<std::string> screenshot_;
};

Action click(Targets& targets, const JSON::Object& arguments) {
  MouseButton button = MouseButton::left;
  if (const JSON* given = arguments.find("button")) {
    std::optional<MouseButton> known = given->string() ? Base::fromText<MouseButton>(*given->string()) : std::nullopt;
    if (!known) throw ArgumentError("button is left, right or middle");
    button = *known;
  }
  Target at = targets.read("target");
  return {Action::Click{std::move(at), button, integer("count", arguments).value_or(1)}};
}

/// Agents know some arguments from another tool. Without them the call would do something else than they mean.
void refuseStrange(ActionName action, const JSON::Object& arguments) {
  struct Strange {
    ActionName action;
    std::string_view key, why;
  };
  using enum ActionName;
  constexpr std::string_view place =
      "it goes to what has the keyboard. Nothing was sent; click the place first, or use set_value";
  constexpr Strange all[] = {
      {type, "target", place},
      {type, "element", place},
      {key, "target", place},
      {key, "element", place},
      {key, "count", "it presses once. Nothing was sent; call it as often as it is to be pressed, also in a batch"},
      {click, "modifiers", "it holds no keys down. Nothing was pressed"}};
  for (const Strange& each : all) {
    const JSON* value = each.action == action ? arguments.find(each.key) : nullptr;
    const bool saysNothing = !value || value->isNull() || *value == JSON(ElementID::focused) || *value == JSON(1) ||
                             (value->array() && value->array()->empty());
    if (saysNothing) continue;
    throw ArgumentError(std::string(Base::textOf(action)) + " takes no " + std::string(each.key) + ": " +
                        std::string(each.why));
  }
}

/// "cmd+shift+a"; a plus at the end is the plus key.
KeyCombo combo(const JSON::Object& arguments) {
  std::string given = string("key", arguments);
  std::string text = Base::lower(given);
  KeyCombo combo;
  if (text == "+" || text.ends_with("++")) {
    combo.key = "+";
    text.resize(text.size() - std::min<size_t>(text.size(), 2));
  }
  std::vector<std::string_view> pieces = Base::split(text, '+');
  if (combo.key.empty() && !pieces.empty()) {
    combo.key = pieces.back();
    pieces.pop_back();
  }
  combo.modifiers.insert(pieces.begin(), pieces.end());
  const JSON* more = arguments.find("modifiers");
  for (const JSON& each : more && more->array() ? *more->array() : JSON::Array()) {
    if (each.string()) combo.modifiers.insert(Base::lower(*each.string()));
  }
  bool capital = given.size() == 1 && given[0] >= 'A' && given[0] <= 'Z';
  if (combo.modifiers.empty() && capital) combo.modifiers.insert("shift");
  if (combo.key.empty()) throw ArgumentError("key is empty");
  return combo.spelled();
}

double needed(std::string_view key, const JSON::Object& arguments) {
  std::optional<double> value = number(key, arguments);
  if (!value) throw ArgumentError("this command needs " + std::string(key));
  return *value;
}

WindowCommand windowCommand(const JSON::Object& arguments) {
  std::string command = string("command", arguments);
  if (command == "focus") return {WindowCommand::Focus{}};
  if (command == "close") return {WindowCommand::Close{}};
  if (command == "minimize") return {WindowCommand::Minimize{}};
  if (command == "zoom") return {WindowCommand::Zoom{}};
  if (command == "fullscreen") return {WindowCommand::Fullscreen{}};
  // Braces keep the order of reading.
  if (command == "move") return {WindowCommand::Move{needed("x", arguments), needed("y", arguments)}};
  if (command == "resize") return {WindowCommand::Resize{needed("width", arguments), needed("height", arguments)}};
  throw ArgumentError(command + " is not a window command");
}

Action window(const JSON::Object& arguments) {
  std::optional<int64_t> id = integer("window", arguments);
  if (!id || *id < 0 || *id > std::numeric_limits<uint32_t>::max()) throw ArgumentError("window is a window id");
  return {Action::Window{static_cast<uint32_t>(*id), windowCommand(arguments)}};
}

/// As browsers take an address: a space or a line break in it stands for itself.
std::string withoutBlanks(std::string_view address) {
  std::string url;
  for (char each : Base::trimmed(address)) {
    const bool isBlank = each == ' ' || each == '\n' || each == '\t' || each == '\r';
    isBlank ? url.append("%").append(Base::upper(Base::hex(std::string_view(&each, 1)))) : url += each;
  }
  return url;
}

Action openURL(const JSON::Object& arguments) {
  std::string url = withoutBlanks(string("url", arguments));
  std::optional<Base::URL> parsed = Base::URL::parse(url);
  if (!parsed || parsed->scheme.empty()) throw ArgumentError("url needs a scheme, like https://");
  std::optional<std::string> where = optionalString("bundle_id", arguments);
  if (!where) where = optionalString("app", arguments);  // as every other tool names a tab
  return {Action::OpenURL{std::move(url), std::move(where)}};
}

/// The texts of a list that holds nothing else; missing when it is none or empty.
std::optional<Action::Names> texts(const JSON* value) {
  const JSON::Array* list = value ? value->array() : nullptr;
  if (!list || list->empty()) return std::nullopt;
  Action::Names texts;
  for (const JSON& each : *list) {
    if (!each.string()) return std::nullopt;
    texts.push_back(*each.string());
  }
  return texts;
}

Action menu(const JSON::Object& arguments) {
  std::optional<Action::Names> path = texts(arguments.find("path"));
  if (!path) throw ArgumentError("path is a list of menu titles");
  return {Action::Menu{std::move(*path)}};
}

Action desktop(const JSON::Object& arguments) {
  const std::optional<std::string> name = arguments.textAt("action");
  std::optional<PlimCore::DesktopAction> action = name ? Base::fromText<PlimCore::DesktopAction>(*name) : std::nullopt;
  if (!action) {
    throw ArgumentError("action is one of missionControl, appExpose, nextSpace, previousSpace, apps, showDesktop");
  }
  return {Action::Desktop{*action}};
}

Action setValue(const JSON::Object& arguments) {
  std::string element = string("element", arguments);
  field(arguments);
  return {Action::SetValue{std::move(element), string("value", arguments)}};
}

std::string filePath(const JSON::Object& arguments) {
  std::string path = string("path", arguments);
  if (!isPath(path)) throw ArgumentError("path starts with / or ~/");
  return path;
}

/// What the person is shown must be what runs: the system would end the command at a null character.
Action shell(const JSON::Object& arguments) {
  std::string command = string("command", arguments);
  if (Base::trimmed(command).empty()) throw ArgumentError("command is empty");
  if (command.find('\0') != command.npos) throw ArgumentError("command holds a null character");
  return {Action::Shell{std::move(command)}};
}

Action attachFile(const JSON::Object& arguments) {
  const JSON* value = arguments.find("paths");
  if (!value || !value->array() || value->array()->empty()) {
    throw ArgumentError("paths is a list of files on the computer, each from / or ~/");
  }
  std::optional<Action::Names> paths = texts(value);
  if (!paths || !std::ranges::all_of(*paths, isPath)) throw ArgumentError("each path starts with / or ~/");
  std::optional<std::string> element = optionalString("element", arguments);
  if (element) {
    std::optional<ElementID> id = ElementID::parse(*element);
    if (!id || !id->inBrowser()) throw ArgumentError("element is a plim browser id from observe, like b4.e12");
  }
  return {Action::AttachFile{std::move(*paths), std::move(element)}};
}

Action scroll(Targets& targets, const JSON::Object& arguments) {
  Target at = targets.read("target");
  const std::optional<double> dx = number("dx", arguments), dy = number("dy", arguments);
  if (!dx && !dy) throw ArgumentError("scroll needs dy or dx, in points; " + sent(arguments));
  return {Action::Scroll{std::move(at), dx.value_or(0), dy.value_or(0)}};
}

Action drag(Targets& targets) {
  Target from = targets.read("from");
  return {Action::Drag{std::move(from), targets.read("to")}};
}

Action actionOf(ActionName name, Targets& targets, const JSON::Object& arguments) {
  switch (name) {
    case ActionName::click:
      return click(targets, arguments);
    case ActionName::type:
      return {Action::Type{string("text", arguments)}};
    case ActionName::key:
      return {Action::Key{combo(arguments)}};
    case ActionName::scroll:
      return scroll(targets, arguments);
    case ActionName::drag:
      return drag(targets);
    case ActionName::hover:
      return {Action::Hover{targets.read("target")}};
    case ActionName::openApp:
      return {Action::OpenApp{string("bundle_id", arguments)}};
    case ActionName::openUrl:
      return openURL(arguments);
    case ActionName::focusApp:
      return {Action::FocusApp{string("bundle_id", arguments)}};
    case ActionName::quitApp:
      return {Action::QuitApp{string("bundle_id", arguments)}};
    case ActionName::menu:
      return menu(arguments);
    case ActionName::setClipboard:
      return {Action::SetClipboard{string("text", arguments)}};
    case ActionName::shell:
      return shell(arguments);
    case ActionName::desktop:
      return desktop(arguments);
    case ActionName::setValue:
      return setValue(arguments);
    case ActionName::window:
      return window(arguments);
    case ActionName::pullFile:
      return {Action::PullFile{filePath(arguments)}};
    case ActionName::keepSecret:
      return keepSecret(arguments);
    case ActionName::makePassword:
      return makePassword(arguments);
    case ActionName::groupSecrets:
      return groupSecrets(arguments);
    case ActionName::forgetSecret:
      return forgetSecret(arguments);
    case ActionName::takeSecrets:
      return takeSecrets(arguments);
    case ActionName::giveBackSecrets:
      return giveBackSecrets(arguments);
    case ActionName::setKeyNames:
      return setKeyNames(arguments);
    case ActionName::setPlain:
      return setPlain(arguments);
    case ActionName::pushFile:
      return {Action::PushFile{filePath(arguments)}};
    case ActionName::attachFile:
      return attachFile(arguments);
    case ActionName::answerPrompt:
      return answerPrompt(arguments);
  }
  throw ArgumentError("no such action");
}

}  // namespace

DecodedAction decode(ActionName name, const JSON::Object& arguments) {
  refuseStrange(name, arguments);
  observe(arguments);  // a wrong one is told before anything is done
  Targets targets(arguments);
  Action action = actionOf(name, targets, arguments);
  return {std::move(action), targets.screenshot()};
}

}  // namespace PlimMCP::ToolArguments
