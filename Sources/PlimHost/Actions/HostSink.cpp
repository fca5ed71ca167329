#include "PlimHost/Actions/HostSink.h"

#include <algorithm>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimHost/Actions/Closing.h"
#include "PlimHost/Actions/Opening.h"
#include "PlimHost/Actions/SinkWindows.h"
#include "PlimHost/Actions/VaultActs.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Input/KeyboardOwner.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/CopiedText.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimHost/Reader/Prompts.h"
#include "PlimHost/Reader/QuietActs.h"
#include "PlimHost/Reader/TerminalInput.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimHost/Windows/KeyboardWatch.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "PlimHost/Windows/ScreenOwner.h"
#include "PlimHost/Windows/WindowControl.h"

namespace plim_host {
namespace {

using Base::OneOf;
using PlimCore::Action;
using PlimCore::StepResult;
using PlimCore::Target;

/// The person sees for themselves what became of theirs.
bool isForAgent() { return PlimCore::Actor::isAgentsCall(); }

/// What would seem to work without a display, and show nowhere.
bool needsDisplay(const Action& action) {
  return action.as<Action::OpenApp>() || action.as<Action::FocusApp>() || action.as<Action::OpenURL>() ||
         action.as<Action::SetClipboard>();
}

bool isTyping(const Action& action) { return action.as<Action::Type>() || action.as<Action::Key>(); }
bool canBeBehind(const Action& action) { return (isTyping(action) || action.as<Action::Menu>()) && action.quiet(); }

/// Office programs are several applications in one process, of which one is in front.
bool isBehindItself(Desktop::Apps& apps, const std::optional<Desktop::App>& front, const std::string& app) {
  const std::optional<Desktop::App> its = front ? apps.withId(app) : std::nullopt;
  return its && its->pid == front->pid;
}

/// Whether the step may sort a list anew. A key that chooses in a menu may.
bool maySort(const Action& action) { return !action.as<Action::Key>() || PlimCore::meaningOf(action).presses; }

/// Lives as long as a step: what it scrolls or pushes aside, the next one works on where it has come to.
struct Moving {
  AXReader& reader;
  const Action& action;
  ~Moving() { reader.endStep(maySort(action)); }
};

}  // namespace

void HostSink::perform(const Action& action) {
  const Moving moving{services_.reader, action};
  requireDisplay(action);
  leaveMenus(action);
  const PlimCore::Policy& policy = services_.policy;
  std::visit(
      Base::ByKind{[&](const Action::Click& it) { hands_.click(it); },
                   [&](const Action::Scroll& it) {
                     services_.input.perform({Action::Scroll{hands_.pointFor(it.at), it.dx, it.dy}});
                   },
                   [&](const Action::Hover& it) { services_.input.perform({Action::Hover{hands_.pointFor(it.at)}}); },
                   [&](const Action::Drag& it) { hands_.drag(it); },
                   [&](const Action::Type&) { services_.input.perform(action); },
                   [&](const Action::Key& it) { press(it); }, [&](const Action::Desktop& it) { show(it); },
                   [&](const OneOf<Action::OpenApp, Action::FocusApp> auto& it) { openApp(services_, it.bundleID); },
                   [&](const Action::QuitApp& it) { quitApp(services_, it.bundleID); },
                   [&](const Action::OpenURL& it) { openAddress(services_, it); },
                   [&](const Action::Menu& it) { chooseFromMenu(it.path); },
                   [&](const Action::SetClipboard& it) { services_.clipboard.setText(it.text); },
                   [&](const Action::Window& it) {
                     ScreenOwner(services_.windows, services_.apps).checkHandsOff(it.id, policy);
                     const bool closes = std::holds_alternative<PlimCore::WindowCommand::Close>(it.command.value);
                     if (closes && isForAgent()) return closeWindow(services_.apps, services_.windows, it.id);
                     const bool comes = std::holds_alternative<PlimCore::WindowCommand::Focus>(it.command.value);
                     if (comes && isForAgent()) services_.keyboard.comesUp(it.id);
                     WindowControl::perform(services_.windows, it.command, it.id);
                   },
                   [&](const Action::SetValue& it) { hands_.setValue(it); },
                   [&](const Action::AnswerPrompt& it) { answerPrompt(it); },
                   // Only paths are looked at here: the bytes go through the links of the agent's door.
                   [&](const Action::PullFile& it) { FileDisk(policy).readable(it.path); },
                   [&](const Action::PushFile& it) { FileDisk(policy).writable(it.path); },
                   [](const Action::SetKeyNames& it) {
                     logLine("vault: agent key " + it.key + " sees every name: " + (it.on ? "true" : "false"));
                   },
                   [&](const PlimCore::VaultAction auto&) {
                     if (!services_.vault) throw ActionFailed("this host keeps no vault yet; nothing was done");
                     act(*services_.vault, action, policy);
                   },
                   // Commands start with startShell, and files are attached in the browser.
                   [&](const OneOf<Action::Shell, Action::AttachFile> auto&) {
                     throw ActionFailed(std::string(Base::textOf(action.name())) + " is nothing to do on the desktop");
                   }},
      action.value);
  if (PlimCore::pressesSomething(action)) pressed_ = Base::monotonicClock().now();
  if (isForAgent()) guard_.checkPasted();
}

void HostSink::press(const Action::Key& key) {
  if (!PlimCore::meaningOf(key.combo).leavesWindow) return services_.input.perform({key});
  const uint32_t before = frontWindow();
  services_.input.perform({key});
  awaitOtherThan(before);
}

void HostSink::show(const Action::Desktop& desktop) {
  const bool isNext = desktop.action == PlimCore::DesktopAction::nextSpace;
  if (isNext || desktop.action == PlimCore::DesktopAction::previousSpace) {
    const int last = services_.windows.spaces() - 1;
    if (last < 1) throw ActionFailed("there is only one space; nothing was switched");
    if (services_.windows.space() == (isNext ? last : 0)) {
      throw ActionFailed(std::string("this is the ") + (isNext ? "last" : "first") + " space; nothing was switched");
    }
  }
  services_.input.perform({desktop});
}

void HostSink::requireDisplay(const Action& action) {
  if (needsDisplay(action) && services_.windows.displays().empty())
    throw ActionFailed("this computer has no display now");
}

uint32_t HostSink::frontWindow() { return services_.windows.active().value_or(Desktop::Window()).number; }

/// The next step is meant for the window that this one brings up.
void HostSink::awaitOtherThan(uint32_t before) {
  const PlimCore::Policy& policy = services_.policy;
  Base::within(policy.agentSettleMax, policy.typeKeyPoll, [&] { return frontWindow() != before; });
}

void HostSink::chooseFromMenu(const std::vector<std::string>& path) {
  const uint32_t before = frontWindow();
  pressMenu(services_.reader, path, [&] { services_.input.press({"escape", {}}); });
  const bool asks = path.back().ends_with("...") || path.back().ends_with("…");
  if (asks) awaitOtherThan(before);
}

void HostSink::answerPrompt(const Action::AnswerPrompt& prompt) {
  answer(services_.reader, prompt.button, prompt.password);
  logLine("prompt: an agent pressed " + Base::JSON(prompt.button).encoded() +
          (prompt.password ? " with a kept password" : "") + ", as the person allowed");
}

void HostSink::perform(const Action& action, const std::string& app) {
  const ScreenOwner owner(services_.windows, services_.apps);
  owner.checkHandsOff(app, services_.policy);
  for (Desktop::Point point : pointsOf(action)) owner.checkHandsOff(point, services_.policy);
  std::optional<Desktop::App> front = services_.apps.front();
  const bool isInFront = front && front->id == app;
  if (canBeBehind(action) && !isInFront && !isBehindItself(services_.apps, front, app)) return behind(action, app);
  if (isTyping(action)) {
    std::vector<PlimCore::PersonPrompt> open = prompts(services_.reader);
    if (!open.empty()) throw PlimCore::HandsOff(open.front().app);
  }
  const Moving moving{services_.reader, action};
  const KeyboardOwner::Aim* const outer = KeyboardOwner::aim.get();
  const KeyboardOwner::Aim aim = outer && outer->app == app ? *outer : KeyboardOwner::Aim{app};
  const auto bound = KeyboardOwner::aim.with(aim);
  services_.owner.check();
  if (auto* type = action.as<Action::Type>()) return typist_.type(type->text, aim, pressed_);
  perform(action);
}

void HostSink::personDid(PlimCore::HandUse what, double at) {
  services_.keyboard.personDid(what, at);
  services_.owner.personDid(what);
}

void HostSink::agentComes(const std::string& app) { services_.keyboard.agentComes(app); }

/// What an agent opened would take the person's keys once it goes on elsewhere.
void HostSink::leaveMenus(const Action& action) {
  if (isTyping(action)) return;
  const std::vector<Desktop::Window> open = services_.owner.ownMenus();
  if (open.empty()) return;
  const auto isThere = [&](Desktop::Point point) {
    return std::ranges::any_of(open, [&](const Desktop::Window& each) { return each.frame.contains(point); });
  };
  for (const Target* target : action.targets()) {
    if (const Target::Point* point = target->point(); point && isThere({point->x, point->y})) return;
    const auto element = target->element() ? services_.reader.properties(target->element()->id) : std::nullopt;
    if (element && (element->role == "AXMenuItem" || (element->frame && isThere(element->frame->center())))) return;
  }
  services_.owner.closeMenus();
}

void HostSink::behind(const Action& action, const std::string& app) {
  plim_host::behind(services_.reader, action, app);
  guard_.checkPasted();
  StepResult::note(&StepResult::behind);
}

void HostSink::performQuietly(const Action& action, const std::optional<std::string>& app) {
  const Action::Names elements = action.elementIDs();
  const auto place = app || elements.empty() ? app : services_.reader.appOf(elements.front());
  if (place && services_.keyboard.hasTaken(*place)) {
    throw PlimCore::PersonActive(*place + " took the keyboard from them when it last brought up a window");
  }
  services_.keyboard.keepUncovered();
  if (!app || !canBeBehind(action)) {
    const auto quiet = [&] {
      quietly(services_.reader, action);
      return true;
    };
    const Action::Click* click = action.as<Action::Click>();
    return click && click->at.element() ? hands_.press(click->at.element()->id, quiet) : void(quiet());
  }
  ScreenOwner(services_.windows, services_.apps).checkHandsOff(*app, services_.policy);
  behind(action, *app);
}

std::shared_ptr<PlimCore::ShellJob> HostSink::startShell(const std::string& command,
                                                         const PlimCore::Environment& environment) {
  if (isForAgent()) CopiedText::checkCommand(services_.reader, services_.clipboard, command);
  KeyboardWatch::Command starts = services_.keyboard.commandStarts();
  PlimCore::Environment all = environment;
  all["DESKTOP_STARTUP_ID"] = std::move(starts.startupID);
  return ShellRun::start(command, all, services_.policy, services_.filter, std::move(starts.runs));
}

void HostSink::endCommands() { ShellRun::endCommands(); }

void HostSink::copy(const std::string& text, const std::string& written) {
  requireDisplay({Action::SetClipboard{text}});
  guard_.copy(text, written);
}

bool HostSink::pastesHidden(const Action& action, const PlimCore::KeyMeaning& meaning) {
  return guard_.pastesHidden(action, meaning);
}

bool HostSink::showsNothing(const Action& action, const std::optional<std::string>& app) {
  return guard_.showsNothing(action, app);
}

void HostSink::conceal(const Action& action, const std::optional<std::string>& app) { guard_.conceal(action, app); }

std::shared_ptr<const void> HostSink::watchTexts(const Action& action, const std::optional<std::string>& app,
                                                 const PlimCore::KeyMeaning& meaning) {
  return guard_.watchTexts(action, app, meaning);
}

PlimCore::AppWindows HostSink::windowsOf(const std::string& app) { return plim_host::windowsOf(services_, app); }

std::optional<uint32_t> HostSink::windowOf(const Action& action) { return plim_host::windowOf(services_, action); }

std::optional<int64_t> HostSink::terminalOf(const Action& action, const std::optional<std::string>& inApp) {
  return plim_host::terminalOf(services_.reader, action, inApp);
}

std::optional<std::string> HostSink::startedBy(const Action& action) {
  return plim_host::startedBy(services_.apps, action);
}

std::optional<PlimCore::SignInPlace> HostSink::place(const Action& action, const std::optional<std::string>& app) {
  if (auto* set = action.as<Action::SetValue>()) return plim_host::place(services_.reader, set->element);
  if (!isTyping(action)) return std::nullopt;
  std::optional<FocusedField> field = focusedField(services_.reader, app);
  // For an application that does not run, the field is another's.
  if (!field || (app && field->bundle != app)) return std::nullopt;
  return field->place();
}

}  // namespace plim_host
