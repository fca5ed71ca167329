#include "PlimHost/Actions/HostSink.h"

#include <algorithm>

#include "Base/ByKind.h"
#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimBrowserEngine/AgentBrowser.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimHost/Actions/Closing.h"
#include "PlimHost/Actions/Opening.h"
#include "PlimHost/Actions/VaultActs.h"
#include "PlimHost/Browser/BrowserActs.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Input/KeyCodes.h"
#include "PlimHost/Input/KeyboardOwner.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/CopiedText.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/GuardedFiles.h"
#include "PlimHost/Reader/KeyFocus.h"
#include "PlimHost/Reader/LeftTexts.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimHost/Reader/PageScripts.h"
#include "PlimHost/Reader/Prompts.h"
#include "PlimHost/Reader/QuietActs.h"
#include "PlimHost/Reader/Surroundings.h"
#include "PlimHost/Reader/TerminalInput.h"
#include "PlimHost/Reader/Typing.h"
#include "PlimHost/Shell/ShellRun.h"
#include "PlimHost/Windows/KeyboardWatch.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "PlimHost/Windows/ScreenOwner.h"
#include "PlimHost/Windows/WindowControl.h"

namespace plim_host {
namespace {

using Base::OneOf;
using PlimCore::Action;
using PlimCore::CallSteps;
using PlimCore::StepResult;
using PlimCore::Target;

/// What one of the desktop's services could not do.
struct ActionFailed : PlimCore::AgentError {
  using AgentError::AgentError;
};

void must(const Desktop::Apps::Failure& failure) {
  if (failure) throw ActionFailed(*failure);
}

/// The points of the screen at which the action aims.
std::vector<Desktop::Point> pointsOf(const Action& action) {
  std::vector<Desktop::Point> points;
  for (const Target* target : action.targets()) {
    if (target->point()) points.push_back({target->point()->x, target->point()->y});
  }
  return points;
}

/// The person sees for themselves what became of theirs.
bool isForAgent() { return PlimCore::Actor::isAgentsCall(); }

/// What would seem to work without a display, and show nowhere.
bool needsDisplay(const Action& action) {
  return action.as<Action::OpenApp>() || action.as<Action::FocusApp>() || action.as<Action::OpenURL>() ||
         action.as<Action::SetClipboard>();
}

bool isTyping(const Action& action) { return action.as<Action::Type>() || action.as<Action::Key>(); }
bool canBeBehind(const Action& action) { return (isTyping(action) || action.as<Action::Menu>()) && action.quiet(); }

bool pressesSomething(const Action& action) {
  return action.as<Action::Key>() || action.as<Action::Menu>() || action.as<Action::Click>();
}

/// Office programs are several applications in one process, of which one is in front.
bool isBehindItself(Desktop::Apps& apps, const std::optional<Desktop::App>& front, const std::string& app) {
  const std::optional<Desktop::App> its = front ? apps.withId(app) : std::nullopt;
  return its && its->pid == front->pid;
}

/// The field of a page into which the action writes.
std::string pageField(const Action& action) {
  const Action::SetValue* set = action.as<Action::SetValue>();
  return set ? set->element : std::string(PlimCore::ElementID::focused);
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

/// Gets ready for the whole text with the first piece that has to be typed: most go in without the keyboard.
struct HostSink::Keyboard {
  InputPoster& poster;
  const std::string& text;
  bool alone = false;      ///< nothing is put in without it
  bool cells = false;      ///< the text goes into those of a sheet, one after the other
  bool completes = false;  ///< and that puts more behind a word
  std::string cell = {};   ///< what was typed into the present one
  std::shared_ptr<const void> ready = nullptr;
  std::optional<int64_t> expected = {};  ///< where the caret comes to with what was typed

  void type(const std::string& piece) {
    if (!ready) ready = poster.prepare(text);
    poster.type(piece);
  }

  /// Takes away what the sheet has put behind a text, be it a number: under "12 b" it makes that of "12".
  void endCell() {
    if (completes && !cell.empty() && !cell.starts_with('=')) poster.press({"forwarddelete", {}});
    cell.clear();
  }

  void typeCells(std::string_view text) {
    while (completes && !text.empty()) {
      const size_t end = std::min(text.find_first_of("\t\r\n"), text.size());
      cell += text.substr(0, end);
      if (end > 0) type(std::string(text.substr(0, end)));
      text.remove_prefix(end);
      if (text.empty()) return;
      endCell();
      type(std::string(text.substr(0, 1)));
      text.remove_prefix(1);
    }
    if (!text.empty()) type(std::string(text));
  }
};

HostSink::HostSink(Services services)
    : services_(services),
      texts_(services.reader),
      copies_(services.reader, services.clipboard,
              [&keyboard = services.keyboard](pid_t pid) { return keyboard.isPersonsTurn(pid); }) {}

void HostSink::perform(const Action& action) {
  if (PlimCore::surfaceOf(action, std::nullopt) == PlimCore::AgentSurface::browser) {
    return inBrowser(action, std::nullopt);
  }
  const Moving moving{services_.reader, action};
  requireDisplay(action);
  leaveMenus(action);
  const PlimCore::Policy& policy = services_.policy;
  std::visit(
      Base::ByKind{
          [&](const Action::Click& it) { click(it); },
          [&](const Action::Scroll& it) {
            services_.input.perform({Action::Scroll{pointFor(it.at), it.dx, it.dy}});
          },
          [&](const Action::Hover& it) { services_.input.perform({Action::Hover{pointFor(it.at)}}); },
          [&](const Action::Drag& it) { drag(it); }, [&](const Action::Type&) { services_.input.perform(action); },
          [&](const Action::Key& it) { press(it); }, [&](const Action::Desktop& it) { show(it); },
          [&](const OneOf<Action::OpenApp, Action::FocusApp> auto& it) { open(it.bundleID); },
          [&](const Action::QuitApp& it) { quit(it.bundleID); }, [&](const Action::OpenURL& it) { open(it); },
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
          [&](const Action::SetValue& it) { setValue(it); }, [&](const Action::AnswerPrompt& it) { answerPrompt(it); },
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
  if (pressesSomething(action)) pressed_ = Base::monotonicClock().now();
  if (isForAgent()) copies_.checkPasted();
}

void HostSink::drag(const Action::Drag& drag) {
  pointFor(drag.from);  // what is out of sight comes into view, and may move the rest
  services_.reader.forgetPlaces();
  Target to = pointFor(drag.to), from = pointFor(drag.from);
  refuseHidden(from);
  services_.input.perform({Action::Drag{from, to}});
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

void HostSink::inBrowser(const Action& action, const std::optional<std::string>& app) {
  if (!services_.browser) throw PlimCore::BrowserUnavailable("this host has no agent browser");
  try {
    act(*services_.browser, action, app, services_.policy);
  } catch (const PlimCore::BrowserQuit&) {
    // The page opens again as it was before: whoever went on from there would send a form twice.
    throw PlimCore::BrowserUnavailable(
        "the plim browser has quit while this was under way; a part of it may have been done, as a form that was sent. "
        "Find out whether it was before you do it again");
  }
}

/// Turns the wheel over an element's list until it is in sight. What does not get there is refused later.
void HostSink::bringIntoSight(const std::string& element) {
  constexpr int turns = 60;
  std::optional<Desktop::Point> last;
  for (int i = 0; i < turns; i++) {
    const std::optional<Away> away = scrolledAway(services_.reader, element);
    const auto rest = away ? std::optional(Desktop::Point{away->dx, away->dy}) : std::nullopt;
    if (!away || rest == last) return;
    last = rest;
    services_.input.perform({Action::Scroll{{Target::Point{away->at.x, away->at.y}}, away->dx, away->dy}});
    Base::pause(Base::monotonicClock(), services_.policy.agentSettleStep);
    services_.reader.forgetPlaces();
  }
}

/// An element's middle, or the point as it is.
Target HostSink::pointFor(const Target& target) {
  if (!target.element()) return target;
  bringIntoSight(target.element()->id);
  return reach(target.element()->id, center(services_.reader, target.element()->id));
}

/// What is selected in a field could be dragged to where it shows.
void HostSink::refuseHidden(const Target& from) {
  const std::optional<Desktop::Element> there = elementAt(services_.reader, *from.point());
  Desktop::Accessibility& accessibility = services_.reader.accessibility();
  const auto pid = there ? accessibility.pid(*there) : std::nullopt;
  if (there && (accessibility.readContents(*there).concealed || (pid && selectsPartOfValue(services_.reader, *pid)))) {
    throw ActionFailed("what that field holds is not for agents, so nothing is dragged from it");
  }
}

/// Some programs know where things are in a new window only once the pointer has moved in it.
Target HostSink::reach(const std::string& element, Desktop::Point middle) {
  services_.input.perform({Action::Hover{{Target::Point{middle.x, middle.y}}}});
  Base::pause(Base::monotonicClock(), services_.policy.agentSettleStep);
  services_.reader.forgetPlaces();
  middle = center(services_.reader, element);
  return {Target::Point{middle.x, middle.y}};
}

/// A menu that a button of a window behind opens closes again: the person's next letters would choose in it.
void HostSink::press(const std::string& id, const std::function<bool()>& press) {
  const std::optional<pid_t> behind = buttonBehind(services_.reader, id);
  const std::vector<Desktop::Window> before = behind ? services_.windows.openMenus() : std::vector<Desktop::Window>();
  if (press() && behind && services_.owner.closesNewMenu(*behind, before)) throw PlimCore::OpensBehind(id);
}

void HostSink::click(const Action::Click& click) {
  if (!click.at.element()) return services_.input.perform({click});
  const std::string& id = click.at.element()->id;
  bringIntoSight(id);
  // A click beside an open list only closes it.
  const bool isOpen = !services_.windows.openMenus().empty();
  std::optional<Desktop::Point> point = isOpen ? std::nullopt : buttonToClick(services_.reader, id);
  if (!point) press(id, [&] { return !(point = plim_host::click(services_.reader, id, click.button, click.count)); });
  if (!point) return;
  const bool isPlain = click.button == PlimCore::MouseButton::left && click.count == 1;
  if (isPlain && !isOpen && clickByKeys(services_.reader, id, keysTo(id))) return;
  logLine("ax: " + id + " not pressed; clicking its center");
  services_.input.perform({Action::Click{reach(id, *point), click.button, click.count}});
}

std::function<void(const char* key)> HostSink::keysTo(const std::string& element) {
  const std::string app = services_.reader.owner(services_.reader.live(element, AXReader::Place::any).element).id;
  return [this, app](const char* key) {
    const auto bound = KeyboardOwner::aim.with({app});
    services_.input.press({key, {}});
  };
}

bool HostSink::pickChoice(const Action::SetValue& set) {
  const std::optional<Desktop::Point> place = openChoice(services_.reader, set.element, set.value);
  if (!place) return false;
  services_.input.perform({Action::Click{{Target::Point{place->x, place->y}}, PlimCore::MouseButton::left, 1}});
  return Base::within(services_.policy.typeInsertWait, services_.policy.typeKeyPoll,
                      [&] { return hasChoice(services_.reader, set.element, set.value); });
}

bool HostSink::typeChoice(const Action::SetValue& set) {
  const std::optional<ChoiceKeys> keys = focusChoice(services_.reader, set.element, set.value);
  if (!keys) return false;
  auto isTaken = [&] {
    return Base::within(services_.policy.typeInsertWait, services_.policy.typeKeyPoll,
                        [&] { return hasChoice(services_.reader, set.element, set.value); });
  };
  if (keys->takesLetters) {
    perform({Action::Type{set.value}}, keys->app);
    if (isTaken()) return true;
  }
  if (keys->down != 0) StepResult::note(&StepResult::typed);
  const KeyboardOwner::Aim aim{keys->app};
  const auto bound = KeyboardOwner::aim.with(aim);
  const auto press = [&](int64_t down) {
    for (int64_t i = 0; i < std::abs(down); i++, aim.course->typed++) {
      services_.input.press({down > 0 ? "down" : "up", {}});
    }
    return isTaken();
  };
  if (press(keys->down)) return true;
  // The first key may have opened the list, which return closes again.
  const std::optional<ChoiceKeys> left = focusChoice(services_.reader, set.element, set.value);
  if (!left || std::abs(left->down) != 1 || !press(left->down)) return false;
  services_.input.press({"return", {}});
  return isTaken();
}

void HostSink::setValue(const Action::SetValue& set) {
  const uint32_t before = frontWindow();
  setValue(set, services_.keyboard.isPersons(before));
  services_.keyboard.giveBack(before);
}

void HostSink::setValue(const Action::SetValue& set, bool staysBehind) {
  std::optional<TypedField> field = focusTypedField(services_.reader, set.element, set.value);
  if (!field) {
    const auto place = fieldToClick(services_.reader, set.element);
    if (place && !focusByKeys(services_.reader, set.element, keysTo(set.element))) {
      services_.input.perform({Action::Click{reach(set.element, *place), PlimCore::MouseButton::left, 1}});
    }
    try {
      return plim_host::setValue(services_.reader, set.element, set.value, staysBehind);
    } catch (const ChoiceNotTaken&) {
      if (pickChoice(set) || typeChoice(set)) return;
      throw;
    }
  }
  const auto bound = KeyboardOwner::aim.with({field->app});
  if (!field->selected) services_.input.perform({Action::Key{{"a", {"cmd"}}}});
  if (set.value.empty()) return services_.input.perform({Action::Key{{"delete", {}}}});
  perform({Action::Type{set.value}}, field->app);
  if (!Base::within(services_.policy.typeInsertWait, services_.policy.typeKeyPoll,
                    [&] { return !isEmpty(services_.reader, set.element); })) {
    throw ActionFailed("the value was typed, but " + set.element +
                       " still holds nothing; it may take no such characters, or none now");
  }
}

void HostSink::chooseFromMenu(const std::vector<std::string>& path) {
  const uint32_t before = frontWindow();
  pressMenu(services_.reader, path, [&] { services_.input.press({"escape", {}}); });
  const bool asks = path.back().ends_with("...") || path.back().ends_with("…");
  if (asks) awaitOtherThan(before);
}

void HostSink::open(const std::string& bundleID) {
  ScreenOwner(services_.windows, services_.apps).refuseOurApp(bundleID);
  const std::optional<Desktop::App> running = services_.apps.withId(bundleID);
  if (running && isForAgent()) services_.keyboard.comesUp(*running);
  const Desktop::Apps::Failure failure = services_.apps.open(bundleID);
  if (!services_.keyboard.hasTaken(bundleID)) must(failure);  // else it is there, behind the person's window
}

void HostSink::open(const Action::OpenURL& address) {
  if (isScript(address.url)) throw ActionFailed("that address is a script, which agents do not run in a browser");
  FileDisk(services_.policy).checkShown(address.url);
  openAddress(services_.reader, services_.keyboard, address);
}

void HostSink::quit(const std::string& bundleID) {
  std::optional<Desktop::App> app = services_.apps.withId(bundleID);
  if (!app || !app->pid) throw ActionFailed("app " + bundleID + " is not running");
  refuseOurs(*app->pid);
  must(services_.apps.askToQuit(*app));
  if (isForAgent()) awaitEnd(services_.apps, services_.windows, *app, services_.policy);
}

void HostSink::answerPrompt(const Action::AnswerPrompt& prompt) {
  answer(services_.reader, prompt.button, prompt.password);
  logLine("prompt: an agent pressed " + Base::JSON(prompt.button).encoded() +
          (prompt.password ? " with a kept password" : "") + ", as the person allowed");
}

void HostSink::perform(const Action& action, const std::string& app) {
  if (PlimCore::PlimBrowser::names(app)) return inBrowser(action, app);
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
  if (auto* type = action.as<Action::Type>()) return typeInFront(type->text, aim);
  perform(action);
}

namespace {

/// The window itself, or the one that it is a dialog of. Missing for a dialog of all of its program, and for menus.
std::optional<uint32_t> mainWindow(const std::vector<Desktop::Window>& all, uint32_t number) {
  constexpr int mostLevels = 10;
  auto its = std::ranges::find(all, number, &Desktop::Window::number);
  for (int i = 0; its != all.end() && its->belongsTo != 0 && i < mostLevels; i++) {
    its = std::ranges::find(all, its->belongsTo, &Desktop::Window::number);
  }
  return its == all.end() || its->modal || its->layer != 0 ? std::nullopt : std::optional(its->number);
}

}  // namespace

PlimCore::AppWindows HostSink::windowsOf(const std::string& id) {
  PlimCore::AppWindows its;
  if (PlimCore::PlimBrowser::names(id)) return its;
  const std::optional<Desktop::App> front = services_.apps.front();
  const bool isInFront = front && front->id == id;
  const std::optional<Desktop::App> app = isInFront ? front : services_.apps.withId(id);
  if (!app || !app->pid) return its;
  const std::vector<Desktop::Window> all = services_.windows.windows(false);
  for (const Desktop::Window& each : all) {
    const std::optional<uint32_t> main = each.pid == app->pid ? mainWindow(all, each.number) : std::nullopt;
    if (!main) continue;
    double& touched = its.all.try_emplace(*main, PlimCore::AppWindows::never).first->second;
    touched = std::max(touched, services_.keyboard.touched(each.number));
  }
  std::optional<uint32_t> keyboard;
  if (isInFront) {
    keyboard = services_.windows.active().value_or(Desktop::Window()).number;
  } else if (const std::optional<Desktop::Element> field = focusedElement(services_.reader, id)) {
    keyboard = services_.reader.windowOf(*field);
  }
  const auto first = std::ranges::find_if(all, [&](const auto& each) { return its.all.contains(each.number); });
  if (!keyboard && first != all.end()) keyboard = first->number;
  if (keyboard) its.keyboard = mainWindow(all, *keyboard);
  return its;
}

std::optional<uint32_t> HostSink::windowOf(const Action& action) {
  const Action::Names elements = action.elementIDs();
  const std::vector<Desktop::Point> points = pointsOf(action);
  std::optional<uint32_t> number;
  if (!elements.empty()) {
    const std::optional<Desktop::Element> element = services_.reader.element(elements.back());
    if (element) number = services_.reader.windowOf(*element);
  } else if (!points.empty()) {
    const auto there = ScreenOwner(services_.windows, services_.apps).window(points.back());
    if (there) number = there->number;
  }
  return number ? mainWindow(services_.windows.windows(false), *number) : std::nullopt;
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

namespace {

std::string_view lineEndOf(std::string_view text) {
  for (std::string_view end : {"\r\n", "\n", "\r"}) {
    if (text.ends_with(end)) return end;
  }
  return {};
}

/// In documents the caret counts anew with each line; missing for a text of one.
std::optional<int64_t> lengthOfLastLine(std::string_view text) {
  const std::vector<std::string_view> lines = Base::lines(text);
  return lines.size() > 1 ? std::optional(std::ssize(Base::codePoints(lines.back()))) : std::nullopt;
}

}  // namespace

/// Looks before each piece whether the person went elsewhere. What the application takes as text goes in at once as far
/// as it can, the rest a few keys at a time. Return at the end is always the key: it sends, calculates or opens.
void HostSink::typeInFront(const std::string& given, const KeyboardOwner::Aim& aim) {
  const PlimCore::Policy& policy = services_.policy;
  const std::string text = PlimCore::withLineFeeds(given);  // each line end is one key, wherever the text is divided
  // An open menu or list of choices takes the keys, whatever field the application calls focused.
  const auto showsMenu = [&] { return !services_.windows.openMenus().empty(); };
  if (!showsMenu()) {
    services_.owner.keepComposed();
    awaitField(services_.reader, pressed_ + policy.agentSettleMax);
  }
  services_.owner.checkKeys();  // what comes up from here on is another window
  if (!showsMenu()) refuseButton(text);
  const auto bound = KeyboardOwner::aim.with({aim.app, aim.course, [&] { refuseDialog(aim.course->typed); }});
  Keyboard keyboard{services_.input, text, showsMenu() || wantsKeys(services_.reader, text)};
  int& typed = aim.course->typed;
  const std::string_view lineEnd = lineEndOf(text),
                         before = std::string_view(text).substr(0, text.size() - lineEnd.size());
  for (std::string_view rest = before; !rest.empty();) {
    services_.owner.checkKeys();
    std::string_view piece = Base::first(rest, static_cast<size_t>(std::max<int64_t>(policy.typeChunk, 1)));
    const bool isLong = rest.size() > piece.size() && !keyboard.alone;
    const std::optional<Desktop::Element> field = isLong ? fieldInFront() : std::nullopt;
    if (size_t much = field ? insertMuch(services_.reader, rest, *field, policy.typeInsertWait) : 0) {
      piece = rest.substr(0, much);
      typed += static_cast<int>(Base::characters(piece));
      CallSteps::note({"insert", "ok"});
    } else {
      typePiece(std::string(piece), keyboard, typed);
    }
    rest.remove_prefix(piece.size());
  }
  // The answer tells what the text came to, also when Return takes it away.
  if (keyboard.expected) awaitCaret(services_.reader, *keyboard.expected, 4 * policy.typeKeyWait);
  const std::optional<int64_t> now = keyboard.expected ? caretPlace(services_.reader) : std::nullopt;
  const bool isIn = !keyboard.ready || (now && (now == keyboard.expected || now == lengthOfLastLine(before)));
  if (isIn && typed > 0) StepResult::note(&StepResult::landed);
  if (keyboard.completes) {
    keyboard.endCell();
  } else if (isCompleted(services_.reader, before)) {
    services_.input.press({"forwarddelete", {}});
  }
  if (lineEnd.empty()) return;
  const std::optional<std::string> mark = caret(services_.reader);
  services_.input.press({"return", {}});
  settle(services_.reader, mark, policy.typeKeyWait);
}

/// Where a dialog has the keyboard, whether a text would answer it. One that has just come up may have it while its
/// program still calls a field behind it focused.
std::optional<bool> HostSink::answersDialog() {
  constexpr double moment = 1;
  const std::optional<Desktop::Window> dialog = services_.windows.active();
  if (!dialog || mainWindow(services_.windows.windows(false), dialog->number) == dialog->number) return std::nullopt;
  const bool isSettled = Base::within(moment, services_.policy.typeKeyPoll, [&] {
    const std::optional<Desktop::Element> field = focusedElement(services_.reader, std::nullopt);
    return !field || services_.reader.windowOf(*field).value_or(dialog->number) == dialog->number;
  });
  return !isSettled || isOnButton(services_.reader);
}

/// A dialog may have come up that nobody expected. A space or return in a text would answer its question, and in some
/// any letter does.
void HostSink::refuseButton(std::string_view text) {
  if (std::ranges::none_of(Base::codePoints(text), Base::isLetter)) return;
  const std::optional<bool> answers = answersDialog();
  if (!answers.value_or(text.find_first_of(" \r\n") != text.npos && isOnButton(services_.reader))) return;
  throw ActionFailed(
      "a button has the keyboard, and this text would press it; nothing was typed. observe shows whether a dialog asks "
      "something: answer that first, or click the field that the text is for");
}

/// The same for one that comes up while the text is typed.
void HostSink::refuseDialog(int typed) {
  if (!answersDialog().value_or(false)) return;
  throw ActionFailed(fmt::format(
      "a dialog came up while this was typed, and would get the rest; about {} characters went in. observe shows what "
      "it asks: answer that first, and look at what was typed before you go on",
      typed));
}

/// What has the keyboard, in the window that the text is meant for: the person can go elsewhere at any time.
std::optional<Desktop::Element> HostSink::fieldInFront() {
  while (true) {
    Base::Moment::passes();
    std::optional<Desktop::Element> field = focusedElement(services_.reader, std::nullopt);
    if (services_.owner.hasStayed()) return field;
    services_.owner.checkKeys();
  }
}

/// `typed` counts what goes in without keys.
void HostSink::typePiece(const std::string& piece, Keyboard& keyboard, int& typed) {
  const PlimCore::Policy& policy = services_.policy;
  const Typing with = typingInFront(services_.reader);
  if (!with.text || keyboard.alone) return typeKeys(piece, keyboard, with.lines);
  for (const PlimCore::TypedRun& run : PlimCore::typedRuns(piece)) {
    const std::optional<Desktop::Element> field = fieldInFront();
    if (!run.isKey) {
      const bool landed = field && insert(services_.reader, run.text, *field, policy.typeInsertWait);
      CallSteps::note({"insert", landed ? "ok" : "not_landed"});
      if (landed) typed += static_cast<int>(Base::characters(run.text));
      if (landed) continue;
      keyboard.alone = true;
      keyboard.type(run.text);
      StepResult::note(&StepResult::typed);
    } else if (run.text == "\n" && field && insertLineBreak(services_.reader, *field)) {
      typed++;
    } else {
      std::optional<std::string> mark = caret(services_.reader);
      services_.input.type(run.text);
      settle(services_.reader, mark, policy.typeKeyWait);
    }
  }
}

void HostSink::typeIntoCells(std::string_view text, Keyboard& keyboard) {
  while (!text.empty()) {
    const size_t next = keyboard.cells ? untilNextCell(text) : text.size();
    const std::string part(text.substr(0, next));
    const std::optional<std::string> mark = caret(services_.reader);
    keyboard.typeCells(part);
    text.remove_prefix(next);
    // A busy program takes its time, and then the keyboard may have left the sheet.
    const bool leadsOn = part.find_last_of("\t\r\n") == part.size() - 1;
    if (leadsOn) keyboard.cells = awaitCell(services_.reader, mark, 4 * services_.policy.typeKeyWait);
    keyboard.completes &= keyboard.cells;
  }
}

/// For what takes text from the keyboard alone. All of it comes in order, so only a key that may lead elsewhere has to
/// have its effect before the next piece.
void HostSink::typeKeys(const std::string& piece, Keyboard& keyboard, bool linesStay) {
  const double wait = services_.policy.typeKeyWait;
  const size_t edited = untilCells(piece);
  const bool mayLeave = edited > 0 || piece.find_first_of(linesStay ? "\t" : "\t\r\n") != std::string::npos;
  std::optional<std::string> mark = mayLeave ? caret(services_.reader) : std::nullopt;
  if (!keyboard.ready) keyboard.expected = caretPlace(services_.reader);
  if (keyboard.expected) *keyboard.expected += std::ssize(Base::codePoints(piece));
  if (!keyboard.cells && (mayLeave || !keyboard.ready)) keyboard.cells = isInCell(services_.reader);
  std::string_view rest = piece;
  if (!keyboard.cells && edited > 0) {
    keyboard.type(piece.substr(0, edited));
    rest.remove_prefix(edited);
    settle(services_.reader, mark, wait);
    keyboard.cells = isInCell(services_.reader);
    mark = caret(services_.reader);
  }
  const bool isSheet = keyboard.cells;
  if (isSheet && !keyboard.completes) keyboard.completes = isInSpreadsheet(services_.reader);
  if (isSheet && mayLeave) keyboard.expected.reset();  // each cell has a caret of its own
  isSheet ? typeIntoCells(rest, keyboard) : keyboard.type(std::string(rest));
  StepResult::note(&StepResult::typed);
  if (mark && !isSheet) settle(services_.reader, mark, wait);
}

void HostSink::behind(const Action& action, const std::string& app) {
  plim_host::behind(services_.reader, action, app);
  copies_.checkPasted();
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
    return click && click->at.element() ? press(click->at.element()->id, quiet) : void(quiet());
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
  CopiedText::put(services_.reader, services_.clipboard, text, written,
                  [its = services_, tasks = pastes_](int32_t pid) {
                    tasks->start([its, pid] { CopiedText::hidePaste(its.reader, its.filter, pid); });
                  });
}

bool HostSink::isHidden(Selection which) { return CopiedText::isHidden(services_.reader, services_.clipboard, which); }

/// Of a text that an agent copied the clipboard tells who takes it, so only what is there to paste counts. Other texts
/// may go with any button, but for a click into a field. Throws where the clipboard would give nothing.
bool HostSink::pastesHidden(const Action& action, const PlimCore::KeyMeaning& meaning) {
  const Action::Click* click = action.as<Action::Click>();
  const bool pastesSelected = (click && click->button == PlimCore::MouseButton::middle) || meaning.pastesSelected;
  if (pastesSelected && isHidden(Selection::selected)) return true;
  if (!isHidden(Selection::copied)) return false;  // it costs less to know
  const std::optional<Desktop::App> front =
      meaning.pastes && services_.clipboard.note() ? services_.apps.front() : std::nullopt;
  if (front && services_.reader.services().isAgents(front->pid.value_or(0))) {
    throw ActionFailed(
        "nothing was pasted: what is in the clipboard is hidden from you, and does not go into a program that a "
        "command started: quit that, and open it with open_app");
  }
  return pastesSelected || meaning.pastes || !(services_.clipboard.note() || (click && isField(click->at)));
}

bool HostSink::isField(const Target& target) {
  try {
    const auto there = target.element() ? services_.reader.element(target.element()->id)
                                        : elementAt(services_.reader, *target.point());
    return there && PlimCore::PersonPrompt::isField(services_.reader.accessibility().readContents(*there).role);
  } catch (const PlimCore::AgentError&) {
    return false;
  }
}

/// The field into which the action writes, or could paste: that with the keyboard, which another may get by the action.
std::vector<Desktop::Element> HostSink::fieldsOf(const Action& action, const std::optional<std::string>& app) {
  std::vector<Desktop::Element> fields;
  const auto add = [&](std::optional<Desktop::Element> field) {
    if (field) fields.push_back(*std::move(field));
  };
  const Action::SetValue* set = action.as<Action::SetValue>();
  if (!set) add(focusedElement(services_.reader, app));
  if (set) add(services_.reader.element(set->element));
  for (const Target* target : action.targets()) {
    add(target->element() ? services_.reader.element(target->element()->id)
                          : elementAt(services_.reader, *target->point()));
  }
  return fields;
}

bool HostSink::showsNothing(const Action& action, const std::optional<std::string>& app) {
  try {
    if (PlimCore::surfaceOf(action, app) == PlimCore::AgentSurface::browser) {
      return services_.browser && services_.browser->isPassword(pageField(action), PlimCore::PlimBrowser::tab(app));
    }
    const std::vector<Desktop::Properties> its = services_.reader.accessibility().readContents(fieldsOf(action, app));
    return !its.empty() && its.front().role == "AXSecureTextField" && !its.front().concealed;
  } catch (const PlimCore::AgentError&) {
    return false;
  }
}

void HostSink::conceal(const Action& action, const std::optional<std::string>& app) {
  try {
    if (PlimCore::surfaceOf(action, app) == PlimCore::AgentSurface::browser) {
      if (services_.browser) services_.browser->conceal(pageField(action), PlimCore::PlimBrowser::tab(app));
      return;
    }
    for (const Desktop::Element& each : fieldsOf(action, app)) services_.reader.accessibility().conceal(each);
  } catch (const PlimCore::AgentError&) {
    // Whoever writes there learns that it is gone.
  }
}

bool HostSink::mayCarry(const Action& action, const PlimCore::KeyMeaning& meaning, const Desktop::Element& on) {
  const Action::Click* click = action.as<Action::Click>();
  if (click && click->button == PlimCore::MouseButton::left && isField(click->at)) return false;
  if (PlimCore::mayCarry(action, meaning)) return true;
  const Action::Type* type = action.as<Action::Type>();
  const bool enters = meaning.enters || (type && type->text.find('\n') != std::string::npos);
  if (!enters && !type && !meaning.presses) return false;
  // Return may save a form, and what is typed outside of fields presses buttons.
  const std::string role = services_.reader.accessibility().read(on).ownRole();
  return PlimCore::PersonPrompt::isField(role) ? enters && role != "AXTextArea" : true;
}

/// A PIN is known where it was put in alone. What an application has written since can hold it, and shows it in
/// another.
void HostSink::followFile(const Action& action, const std::optional<std::string>& app) {
  const auto* open = action.as<Action::OpenURL>();
  const auto* set = action.as<Action::SetValue>();
  const std::string text(Base::trimmed(PlimCore::writtenText(action)));
  std::optional<std::string> file, opener = app;
  if (open) {
    file = PlimCore::FileShare::fileOf(open->url);
    opener = open->bundleID ? open->bundleID : services_.apps.opener(open->url);
  } else {  // as in the question for a file to open, or where a browser takes addresses
    const bool isPath = text.starts_with('/') || text.starts_with("~/");
    file =
        isPath ? PlimCore::FileShare::normalize(text, Base::homeFolder().string()) : PlimCore::FileShare::fileOf(text);
    if (file && set) opener = services_.reader.appOf(set->element);
    const std::optional<Desktop::App> front = file && !opener ? services_.apps.front() : std::nullopt;
    if (front) opener = front->id;
  }
  const std::optional<Base::Date> changed = file ? Base::changeDate(*file) : std::nullopt;
  if (opener && changed && *changed >= began_) services_.filter.pasted(PlimCore::SignInPlace::app(*opener));
}

std::shared_ptr<const void> HostSink::watchTexts(const Action& action, const std::optional<std::string>& app,
                                                 const PlimCore::KeyMeaning& meaning) {
  followFile(action, app);
  const bool mayChange = action.as<Action::Type>() || action.as<Action::SetValue>() || action.as<Action::Drag>();
  if (const auto* window = action.as<Action::Window>(); window && action.closesWindow()) {
    const std::vector<Desktop::Window> all = services_.windows.windows(false);
    const auto its = std::ranges::find(all, window->id, &Desktop::Window::number);
    const auto program = its == all.end() ? std::nullopt : services_.reader.accessibility().application(its->pid);
    if (program) texts_.checkWhole(program->program());  // the program may offer to save
  }
  services_.reader.endCopy();
  if (!mayChange && !pressesSomething(action)) return nullptr;
  if (PlimCore::surfaceOf(action, app) == PlimCore::AgentSurface::browser) return nullptr;
  std::vector<Desktop::Element> fields;
  try {
    fields = fieldsOf(action, app);
  } catch (const PlimCore::AgentError&) {
    return nullptr;  // whoever acts there learns why
  }
  if (fields.empty()) {  // a busy program tells of none
    const std::optional<Desktop::App> its = app ? services_.apps.withId(*app) : services_.apps.front();
    const auto program = its ? services_.reader.application(*its) : std::nullopt;
    if (program) texts_.checkWhole(program->program(), [&] { return PlimCore::mayCarry(action, meaning); });
    return nullptr;
  }
  const std::vector<std::string> left = textsLeft(services_.reader, action, fields);
  refuseScripts(services_.reader, action, meaning, fields, left);
  refuseFiles(services_.reader, fields.back(), left);
  copies_.check(action, meaning, fields);
  if (meaning.copies) CopiedText::copies(services_.reader, fields.front());
  try {
    std::string written = PlimCore::writtenText(action);
    if (written.empty()) written = services_.clipboard.note().value_or("");  // it may be pasted
    return texts_.watch(fields, fields.back(), std::move(written),
                        [&] { return mayCarry(action, meaning, fields.back()); });
  } catch (const ValueCarried&) {
    throw;
  } catch (const PlimCore::AgentError&) {
    return nullptr;
  }
}

std::optional<int64_t> HostSink::terminalOf(const Action& action, const std::optional<std::string>& inApp) {
  return plim_host::terminalOf(services_.reader, action, inApp);
}

std::optional<std::string> HostSink::startedBy(const Action& action) {
  Desktop::Apps& apps = services_.apps;
  if (const auto* open = action.as<Action::OpenURL>()) {
    const std::optional<std::string> opener = open->bundleID ? open->bundleID : apps.opener(open->url);
    return opener ? apps.newCommand(*opener) : std::nullopt;
  }
  const auto* open = action.as<Action::OpenApp>();
  const auto* focus = action.as<Action::FocusApp>();
  if (!open && !focus) return std::nullopt;
  const std::string& app = open ? open->bundleID : focus->bundleID;
  return apps.withId(app) ? std::nullopt : apps.newCommand(app);  // one that runs is only brought up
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
