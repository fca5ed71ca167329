#include "PlimHost/Actions/HostSink.h"

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Windows/Windows.h"
#include "PlimBrowserEngine/AgentBrowser.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimHost/Actions/VaultActs.h"
#include "PlimHost/Browser/BrowserActs.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimHost/Reader/Prompts.h"
#include "PlimHost/Reader/QuietActs.h"
#include "PlimHost/Reader/Typing.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimHost/Windows/ScreenOwner.h"
#include "PlimHost/Windows/WindowControl.h"

namespace plim_host {
namespace {

using PlimCore::Action;
using PlimCore::CallSteps;
using PlimCore::Target;

/// What one of the desktop's services could not do.
struct ActionFailed : PlimCore::AgentError {
  using AgentError::AgentError;
};

void must(const Desktop::Apps::Failure& failure) {
  if (failure) throw ActionFailed(*failure);
}

/// Only paths are looked at here: the bytes go through the links of the agent's door.
void onDisk(const Action& action, PlimCore::SecretStore* vault, const PlimCore::Policy& policy) {
  const FileDisk files(policy);
  if (auto* it = action.as<Action::PullFile>()) {
    files.readable(it->path);
  } else if (auto* it = action.as<Action::PushFile>()) {
    files.writable(it->path);
  } else if (auto* it = action.as<Action::SetKeyNames>()) {
    logLine("vault: agent key " + it->key + " sees every name: " + (it->on ? "true" : "false"));
  } else if (vault) {
    act(*vault, action, policy);
  } else {
    throw ActionFailed("this host keeps no vault yet; nothing was done");
  }
}

/// The points of the screen at which the action aims.
std::vector<Desktop::Point> pointsOf(const Action& action) {
  std::vector<const Target*> targets;
  if (auto* it = action.as<Action::Click>()) targets = {&it->at};
  if (auto* it = action.as<Action::Scroll>()) targets = {&it->at};
  if (auto* it = action.as<Action::Hover>()) targets = {&it->at};
  if (auto* it = action.as<Action::Drag>()) targets = {&it->from, &it->to};
  std::vector<Desktop::Point> points;
  for (const Target* target : targets) {
    if (target->point()) points.push_back({target->point()->x, target->point()->y});
  }
  return points;
}

/// What would seem to work without a display, and show nowhere.
bool needsDisplay(const Action& action) {
  return action.as<Action::OpenApp>() || action.as<Action::FocusApp>() || action.as<Action::OpenURL>() ||
         action.as<Action::SetClipboard>();
}

bool isTyping(const Action& action) { return action.as<Action::Type>() || action.as<Action::Key>(); }
bool canBeBehind(const Action& action) { return (isTyping(action) || action.as<Action::Menu>()) && action.quiet(); }

}  // namespace

/// Gets ready for the whole text with the first piece that has to be typed: most go in without the keyboard.
struct HostSink::Keyboard {
  InputPoster& poster;
  const std::string& text;
  std::shared_ptr<const void> ready = nullptr;
  std::optional<int64_t> expected = {};  ///< where the caret comes to with what was typed

  void type(const std::string& piece) {
    if (!ready) ready = poster.prepare(text);
    poster.type(piece);
  }
};

void HostSink::perform(const Action& action) {
  if (PlimCore::surfaceOf(action, std::nullopt) == PlimCore::AgentSurface::browser) {
    return inBrowser(action, std::nullopt);
  }
  if (needsDisplay(action) && services_.windows.displays().empty()) throw ActionFailed("this Mac has no display now");
  if (auto* it = action.as<Action::Click>()) return click(*it);
  if (auto* it = action.as<Action::Scroll>())
    return services_.input.perform({Action::Scroll{pointFor(it->at), it->dx, it->dy}});
  if (auto* it = action.as<Action::Hover>()) return services_.input.perform({Action::Hover{pointFor(it->at)}});
  if (auto* it = action.as<Action::Drag>()) {
    pointFor(it->from);  // what is out of sight comes into view, and may move the rest
    Target to = pointFor(it->to), from = pointFor(it->from);
    return services_.input.perform({Action::Drag{from, to}});
  }
  if (auto* it = action.as<Action::OpenApp>()) return must(services_.apps.open(it->bundleID));
  if (auto* it = action.as<Action::FocusApp>()) return must(services_.apps.open(it->bundleID));
  if (auto* it = action.as<Action::QuitApp>()) return quit(it->bundleID);
  if (auto* it = action.as<Action::OpenURL>()) return open(*it);
  if (auto* it = action.as<Action::Menu>()) return pressMenu(services_.reader, it->path);
  if (auto* it = action.as<Action::SetClipboard>()) return services_.clipboard.setText(it->text);
  if (auto* it = action.as<Action::Window>()) {
    return WindowControl::perform(services_.windows, it->command, it->id);
  }
  if (auto* it = action.as<Action::SetValue>()) return setValue(*it);
  if (auto* it = action.as<Action::AnswerPrompt>()) return answerPrompt(*it);
  if (PlimCore::surfaceOf(action, std::nullopt) == PlimCore::AgentSurface::disk) {
    return onDisk(action, services_.vault, services_.policy);
  }
  services_.input.perform(action);
}

void HostSink::inBrowser(const Action& action, const std::optional<std::string>& app) {
  if (!services_.browser) throw PlimCore::BrowserUnavailable("this host has no agent browser");
  act(*services_.browser, action, app, services_.policy);
}

/// An element's middle, or the point as it is.
Target HostSink::pointFor(const Target& target) {
  if (!target.element()) return target;
  Desktop::Point middle = center(services_.reader, target.element()->id);
  return {Target::Point{middle.x, middle.y}};
}

void HostSink::click(const Action::Click& click) {
  if (!click.at.element()) return services_.input.perform({click});
  const std::string& id = click.at.element()->id;
  std::optional<Desktop::Point> point = plim_host::click(services_.reader, id, click.button, click.count);
  if (!point) return;
  logLine("ax: " + id + " not pressed; clicking its center");
  services_.input.perform({Action::Click{{Target::Point{point->x, point->y}}, click.button, click.count}});
}

void HostSink::setValue(const Action::SetValue& set) {
  std::optional<std::string> app = focusTypedField(services_.reader, set.element, set.value);
  if (!app) return plim_host::setValue(services_.reader, set.element, set.value);
  services_.input.perform({Action::Key{{"a", {"cmd"}}}});
  if (set.value.empty()) return services_.input.perform({Action::Key{{"delete", {}}}});
  perform({Action::Type{set.value}}, *app);
}

void HostSink::open(const Action::OpenURL& address) {
  FileDisk(services_.policy).checkShown(address.url);
  must(services_.apps.openAddress(address.url, address.bundleID));
}

void HostSink::quit(const std::string& bundleID) {
  std::optional<Desktop::App> app = services_.apps.withId(bundleID);
  if (!app || !app->pid) throw ActionFailed("app " + bundleID + " is not running");
  must(services_.apps.askToQuit(*app->pid));
}

void HostSink::answerPrompt(const Action::AnswerPrompt& prompt) {
  answer(services_.reader, prompt.button, prompt.password);
  logLine("prompt: an agent pressed " + Base::JSON(prompt.button).encoded() +
          (prompt.password ? " with a kept password" : "") + ", as the person allowed");
}

void HostSink::perform(const Action& action, const std::string& app) {
  if (PlimCore::PlimBrowser::names(app)) return inBrowser(action, app);
  ScreenOwner::checkHandsOff(app, app, services_.policy);
  for (Desktop::Point point : pointsOf(action)) {
    ScreenOwner(services_.windows, services_.apps).checkHandsOff(point, services_.policy);
  }
  std::optional<Desktop::App> front = services_.apps.front();
  if (canBeBehind(action) && (!front || front->id != app)) return behind(action, app);
  if (isTyping(action)) {
    std::vector<PlimCore::PersonPrompt> open = prompts(services_.reader);
    if (!open.empty()) throw PlimCore::HandsOff(open.front().app);
  }
  if (auto* type = action.as<Action::Type>()) return typeInFront(type->text, app);
  checkInFront(app, 0);
  perform(action);
}

void HostSink::checkInFront(const std::string& app, int typed) {
  std::optional<Desktop::App> front = services_.apps.front();
  if (front && front->id == app) return;
  throw PlimCore::FocusChanged(app, front ? std::optional(front->id) : std::nullopt, typed);
}

/// Looks before each piece whether the person went elsewhere. What the application takes as text goes in many lines at
/// once, the rest a few keys at a time.
void HostSink::typeInFront(const std::string& text, const std::string& app) {
  const PlimCore::Policy& policy = services_.policy;
  Keyboard keyboard{services_.input, text};
  bool takesLines = true;
  int typed = 0;
  for (std::string_view rest = text; !rest.empty();) {
    checkInFront(app, typed);
    std::string_view piece = Base::first(rest, static_cast<size_t>(std::max<int64_t>(policy.typeChunk, 1)));
    std::string_view lines = Base::first(rest.substr(0, rest.find_first_of("\t\b")), longPiece);
    bool atOnce = takesLines && lines.size() > piece.size();
    if (atOnce) takesLines = atOnce = insertLines(services_.reader, lines, app, policy.typeInsertWait);
    if (atOnce) {
      piece = lines;
      CallSteps::note({"insert", "ok"});
    } else {
      typePiece(std::string(piece), keyboard);
    }
    typed += static_cast<int>(Base::characters(piece));
    rest.remove_prefix(piece.size());
  }
  // The answer tells what the text came to.
  if (keyboard.expected) awaitCaret(services_.reader, *keyboard.expected, 4 * policy.typeKeyWait);
}

void HostSink::typePiece(const std::string& piece, Keyboard& keyboard) {
  const PlimCore::Policy& policy = services_.policy;
  const Typing with = typingInFront(services_.reader);
  if (!with.text) return typeKeys(piece, keyboard, with.lines);
  for (const PlimCore::TypedRun& run : PlimCore::typedRuns(piece)) {
    if (!run.isKey) {
      bool landed = insert(services_.reader, run.text, policy.typeInsertWait);
      CallSteps::note({"insert", landed ? "ok" : "not_landed"});
      if (landed) continue;
      keyboard.type(run.text);
      CallSteps::note({"keys", "sent"});
    } else if (run.text != "\n" || !insertLineBreak(services_.reader)) {
      std::optional<std::string> mark = caret(services_.reader);
      services_.input.type(run.text);
      settle(services_.reader, mark, policy.typeKeyWait);
    }
  }
}

/// For what takes text from the keyboard alone. All of it comes in order, so only a key that may lead elsewhere has to
/// have its effect before the next piece.
void HostSink::typeKeys(const std::string& piece, Keyboard& keyboard, bool linesStay) {
  const bool mayLeave = piece.find_first_of(linesStay ? "\t" : "\t\r\n") != std::string::npos;
  std::optional<std::string> mark = mayLeave ? caret(services_.reader) : std::nullopt;
  if (!keyboard.ready) keyboard.expected = caretPlace(services_.reader);
  if (keyboard.expected) *keyboard.expected += std::ssize(Base::codePoints(PlimCore::withLineFeeds(piece)));
  keyboard.type(piece);
  CallSteps::note({"keys", "sent"});
  if (mark) settle(services_.reader, mark, services_.policy.typeKeyWait);
}

void HostSink::behind(const Action& action, const std::string& app) {
  plim_host::behind(services_.reader, action, app);
  CallSteps::note({std::string(PlimCore::CallStep::behind), "ok"});
}

void HostSink::performQuietly(const Action& action, const std::optional<std::string>& app) {
  if (!app || !canBeBehind(action)) return quietly(services_.reader, action);
  ScreenOwner::checkHandsOff(*app, *app, services_.policy);
  behind(action, *app);
}

std::shared_ptr<PlimCore::ShellJob> HostSink::startShell(const std::string& command,
                                                         const PlimCore::Environment& environment) {
  return ShellRun::start(command, environment, services_.policy, services_.filter);
}

std::optional<PlimCore::SignInPlace> HostSink::place(const Action& action, const std::optional<std::string>& app) {
  if (PlimCore::surfaceOf(action, app) == PlimCore::AgentSurface::browser) {
    return services_.browser ? services_.browser->place(action, PlimCore::PlimBrowser::tab(app)) : std::nullopt;
  }
  if (auto* set = action.as<Action::SetValue>()) return plim_host::place(services_.reader, set->element);
  if (!isTyping(action)) return std::nullopt;
  std::optional<FocusedField> field = focusedField(services_.reader, app);
  // For an application that does not run, the field is another's.
  if (!field || (app && field->bundle != app)) return std::nullopt;
  return field->place();
}

}  // namespace plim_host
