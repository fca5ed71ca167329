#include "PlimCore/Actions/Action.h"

namespace PlimCore {

// Each case is a record of its own; they are only read and written inside of their values.
#define CASE(Type) \
  BASE_JSON(Type); \
  BASE_FIELDS(Type)

CASE(Target::Element) { field("id", it.id); }
CASE(Target::Point) {
  field("x", it.x);
  field("y", it.y);
}
BASE_CASES(Target, "element", "point")

CASE(WindowCommand::Move) {
  field("x", it.x);
  field("y", it.y);
}
CASE(WindowCommand::Resize) {
  field("width", it.width);
  field("height", it.height);
}
BASE_CASES(WindowCommand, "focus", "close", "minimize", "zoom", "fullscreen", "move", "resize")

CASE(Action::Click) {
  field("at", it.at);
  field("button", it.button);
  field("count", it.count);
}
CASE(Action::Type) { field("text", it.text); }
CASE(Action::Key) { field("combo", it.combo); }
CASE(Action::Scroll) {
  field("at", it.at);
  field("dx", it.dx);
  field("dy", it.dy);
}
CASE(Action::Drag) {
  field("from", it.from);
  field("to", it.to);
}
CASE(Action::Hover) { field("at", it.at); }
CASE(Action::OpenApp) { field("bundleID", it.bundleID); }
CASE(Action::OpenURL) {
  field("url", it.url);
  field("bundleID", it.bundleID);
}
CASE(Action::FocusApp) { field("bundleID", it.bundleID); }
CASE(Action::QuitApp) { field("bundleID", it.bundleID); }
CASE(Action::Menu) { field("path", it.path); }
CASE(Action::SetClipboard) { field("text", it.text); }
CASE(Action::Shell) { field("command", it.command); }
CASE(Action::Desktop) { field("action", it.action); }
CASE(Action::Window) {
  field("id", it.id);
  field("command", it.command);
}
CASE(Action::SetValue) {
  field("element", it.element);
  field("value", it.value);
}
CASE(Action::PullFile) { field("path", it.path); }
CASE(Action::PushFile) { field("path", it.path); }
CASE(Action::AttachFile) {
  field("paths", it.paths);
  field("element", it.element);
}
CASE(Action::KeepSecret) {
  field("secret", it.secret);
  field("name", it.name);
  field("collection", it.collection);
}
CASE(Action::KeepFile) {
  field("path", it.path);
  field("name", it.name);
  field("remove", it.remove);
  field("collection", it.collection);
}
CASE(Action::MakePassword) {
  field("name", it.name);
  field("length", it.length);
  field("symbols", it.symbols);
  field("account", it.account);
  field("site", it.site);
  field("collection", it.collection);
  field("previous", it.previous);
}
CASE(Action::GroupSecrets) {
  field("groups", it.groups);
  field("leaving", it.leaving);
}
CASE(Action::ForgetSecret) { field("name", it.name); }
CASE(Action::TakeSecrets) { field("items", it.items); }
CASE(Action::GiveBackSecrets) { field("names", it.names); }
CASE(Action::SetKeyNames) {
  field("key", it.key);
  field("agent", it.agent);
  field("on", it.on);
}
CASE(Action::SetPlain) {
  field("names", it.names);
  field("on", it.on);
}
CASE(Action::AnswerPrompt) {
  field("button", it.button);
  field("password", it.password);
}
BASE_CASES(Action, "click", "type", "key", "scroll", "drag", "hover", "openApp", "openURL", "focusApp", "quitApp",
           "menu", "setClipboard", "shell", "desktop", "window", "setValue", "pullFile", "pushFile", "attachFile",
           "keepSecret", "keepFile", "makePassword", "groupSecrets", "forgetSecret", "takeSecrets", "giveBackSecrets",
           "setKeyNames", "setPlain", "answerPrompt")

}  // namespace PlimCore
