#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Actions/KeyCombo.h"

namespace PlimCore {

struct CorePolicy;

/// Where a pointer action aims.
struct Target {
  /// An element id from an outline ("s3.e17"), or "focused" for the element that has the keyboard.
  struct Element {
    std::string id;
    bool operator==(const Element&) const = default;
  };
  struct Point {
    double x;
    double y;
    bool operator==(const Point&) const = default;
  };

  std::variant<Element, Point> value;

  const Element* element() const { return std::get_if<Element>(&value); }
  const Point* point() const { return std::get_if<Point>(&value); }
  bool operator==(const Target&) const = default;
};

enum class MouseButton { left, right, middle };
constexpr auto textsOf(MouseButton) {
  return Base::texts<MouseButton>(
      {{MouseButton::left, "left"}, {MouseButton::right, "right"}, {MouseButton::middle, "middle"}});
}

struct WindowCommand {
  struct Focus {
    bool operator==(const Focus&) const = default;
  };
  struct Close {
    bool operator==(const Close&) const = default;
  };
  struct Minimize {
    bool operator==(const Minimize&) const = default;
  };
  struct Zoom {
    bool operator==(const Zoom&) const = default;
  };
  struct Fullscreen {
    bool operator==(const Fullscreen&) const = default;
  };
  struct Move {
    double x;
    double y;
    bool operator==(const Move&) const = default;
  };
  struct Resize {
    double width;
    double height;
    bool operator==(const Resize&) const = default;
  };

  std::variant<Focus, Close, Minimize, Zoom, Fullscreen, Move, Resize> value;
  bool operator==(const WindowCommand&) const = default;
};

enum class DesktopAction { missionControl, appExpose, nextSpace, previousSpace, apps, showDesktop };
constexpr auto textsOf(DesktopAction) {
  return Base::texts<DesktopAction>({{DesktopAction::missionControl, "missionControl"},
                                     {DesktopAction::appExpose, "appExpose"},
                                     {DesktopAction::nextSpace, "nextSpace"},
                                     {DesktopAction::previousSpace, "previousSpace"},
                                     {DesktopAction::apps, "apps"},
                                     {DesktopAction::showDesktop, "showDesktop"}});
}

/// The kinds of action, without their arguments.
enum class ActionName {
  click,
  type,
  key,
  scroll,
  drag,
  hover,
  openApp,
  openUrl,
  focusApp,
  quitApp,
  menu,
  setClipboard,
  shell,
  desktop,
  setValue,
  window,
  pullFile,
  keepSecret,
  makePassword,
  groupSecrets,
  forgetSecret,
  takeSecrets,
  giveBackSecrets,
  setKeyNames,
  setPlain,
  pushFile,
  attachFile,
  answerPrompt
};
constexpr auto textsOf(ActionName) {
  using enum ActionName;
  return Base::texts<ActionName>({{click, "click"},
                                  {type, "type"},
                                  {key, "key"},
                                  {scroll, "scroll"},
                                  {drag, "drag"},
                                  {hover, "hover"},
                                  {openApp, "openApp"},
                                  {openUrl, "openUrl"},
                                  {focusApp, "focusApp"},
                                  {quitApp, "quitApp"},
                                  {menu, "menu"},
                                  {setClipboard, "setClipboard"},
                                  {shell, "shell"},
                                  {desktop, "desktop"},
                                  {setValue, "setValue"},
                                  {window, "window"},
                                  {pullFile, "pullFile"},
                                  {keepSecret, "keepSecret"},
                                  {makePassword, "makePassword"},
                                  {groupSecrets, "groupSecrets"},
                                  {forgetSecret, "forgetSecret"},
                                  {takeSecrets, "takeSecrets"},
                                  {giveBackSecrets, "giveBackSecrets"},
                                  {setKeyNames, "setKeyNames"},
                                  {setPlain, "setPlain"},
                                  {pushFile, "pushFile"},
                                  {attachFile, "attachFile"},
                                  {answerPrompt, "answerPrompt"}});
}

/// One thing that an agent, or the person from a device, asks of the desktop.
struct Action {
  using Names = std::vector<std::string>;
  using Groups = std::map<std::string, Names>;

  struct Click {
    Target at;
    MouseButton button;
    int64_t count;
    bool operator==(const Click&) const = default;
  };
  struct Type {
    std::string text;
    bool operator==(const Type&) const = default;
  };
  struct Key {
    KeyCombo combo;
    bool operator==(const Key&) const = default;
  };
  struct Scroll {
    Target at;
    double dx;
    double dy;
    bool operator==(const Scroll&) const = default;
  };
  struct Drag {
    Target from;
    Target to;
    bool operator==(const Drag&) const = default;
  };
  struct Hover {
    Target at;
    bool operator==(const Hover&) const = default;
  };
  struct OpenApp {
    std::string bundleID;
    bool operator==(const OpenApp&) const = default;
  };
  struct OpenURL {
    std::string url;
    std::optional<std::string> bundleID;
    bool operator==(const OpenURL&) const = default;
  };
  struct FocusApp {
    std::string bundleID;
    bool operator==(const FocusApp&) const = default;
  };
  struct QuitApp {
    std::string bundleID;
    bool operator==(const QuitApp&) const = default;
  };
  struct Menu {
    Names path;  ///< titles, from the menu bar down
    bool operator==(const Menu&) const = default;
  };
  struct SetClipboard {
    std::string text;
    bool operator==(const SetClipboard&) const = default;
  };
  struct Shell {
    std::string command;
    bool operator==(const Shell&) const = default;
  };
  struct Desktop {
    DesktopAction action;
    bool operator==(const Desktop&) const = default;
  };
  struct Window {
    uint32_t id;
    WindowCommand command;
    bool operator==(const Window&) const = default;
  };
  struct SetValue {
    std::string element;
    std::string value;
    bool operator==(const SetValue&) const = default;
  };
  struct PullFile {
    std::string path;
    bool operator==(const PullFile&) const = default;
  };
  struct PushFile {
    std::string path;
    bool operator==(const PushFile&) const = default;
  };
  struct AttachFile {
    Names paths;
    std::optional<std::string> element;
    bool operator==(const AttachFile&) const = default;
  };
  struct KeepSecret {
    std::string secret;  ///< as the agent holds it, normally a "{{secret:ID}}" reference
    std::string name;
    std::optional<std::string> collection;
    bool onlyNew = false;  ///< it fails where the name is kept by then
    bool operator==(const KeepSecret&) const = default;
  };
  struct KeepFile {
    std::string path;
    std::string name;
    bool remove;
    std::optional<std::string> collection;
    bool onlyNew = false;
    bool operator==(const KeepFile&) const = default;
  };
  struct MakePassword {
    std::string name;
    int64_t length;
    bool symbols;
    std::optional<std::string> account;
    std::optional<std::string> site;
    std::optional<std::string> collection;
    bool onlyNew = false;
    /// True to put the password before the present one back, in place of a new one.
    std::optional<bool> previous = {};
    bool operator==(const MakePassword&) const = default;
  };
  struct GroupSecrets {
    Groups groups;
    Groups leaving;
    bool operator==(const GroupSecrets&) const = default;
  };
  struct ForgetSecret {
    std::string name;
    bool operator==(const ForgetSecret&) const = default;
  };
  struct TakeSecrets {
    Groups items;
    bool operator==(const TakeSecrets&) const = default;
  };
  struct GiveBackSecrets {
    Names names;
    bool operator==(const GiveBackSecrets&) const = default;
  };
  struct SetKeyNames {
    std::string key;
    std::string agent;
    bool on;
    bool operator==(const SetKeyNames&) const = default;
  };
  struct SetPlain {
    Names names;
    bool on;
    bool operator==(const SetPlain&) const = default;
  };
  struct AnswerPrompt {
    std::string button;
    std::optional<std::string> password;  ///< normally a "{{vault:name}}" reference
    bool operator==(const AnswerPrompt&) const = default;
  };

  std::variant<Click, Type, Key, Scroll, Drag, Hover, OpenApp, OpenURL, FocusApp, QuitApp, Menu, SetClipboard, Shell,
               Desktop, Window, SetValue, PullFile, PushFile, AttachFile, KeepSecret, KeepFile, MakePassword,
               GroupSecrets, ForgetSecret, TakeSecrets, GiveBackSecrets, SetKeyNames, SetPlain, AnswerPrompt>
      value;

  template <class Case>
  const Case* as() const {
    return std::get_if<Case>(&value);
  }

  ActionName name() const;
  /// Where a pointer action aims, in order. They are the action's own.
  std::vector<const Target*> targets() const;
  /// The element ids that the action names, in order.
  Names elementIDs() const;
  /// It aims at a point of the screen, at either end.
  bool aimsAtPoint() const;

  /// Why the arguments cannot be used, as one sentence for the agent; missing when they can.
  std::optional<std::string> unusable(const CorePolicy& policy) const;
  /// A key or menu item that ends an application or the login.
  bool endsWork() const;
  /// It closes a window, which ends an application that has no other.
  bool closesWindow() const;
  /// The person answers its card each time; nothing answers for them.
  bool needsThePerson() const;

  /// It can be carried out through accessibility alone, without the keyboard and pointer.
  bool quiet() const;
  /// The same, and it does not depend on which application is in front.
  bool quiet(const std::optional<std::string>& inApp) const;
  /// It acts on whatever is in front when it names no application.
  bool goesToFrontmost() const;

  bool operator==(const Action&) const = default;
};
BASE_JSON(Action);
BASE_JSON(Target);
BASE_JSON(WindowCommand);

/// Actions that may be aimed at an application with an "app" argument.
std::span<const ActionName> mayGoToFrontmost();

/// One piece of a text to type: plain characters, or a line feed, tab or backspace that is pressed as a key.
struct TypedRun {
  std::string text;
  bool isKey = false;
  bool operator==(const TypedRun&) const = default;
};
std::vector<TypedRun> typedRuns(std::string_view text);
/// With a line feed for each line end, whatever the system it was written on.
std::string withLineFeeds(std::string_view text);

/// The text in pieces of that many characters (at least one); the last may be shorter.
std::vector<std::string> pieces(std::string_view text, int64_t length);

}  // namespace PlimCore
