#include "PlimMCP/Acting/ActionPath.h"

#include <fmt/format.h>

#include "Base/ByKind.h"
#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Moment.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Records/AgentDeeds.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Session/CallOrder.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Shared/StillOpen.h"
#include "PlimMCP/Acting/PasswordCheck.h"
#include "PlimMCP/Acting/ScreenTask.h"
#include "PlimMCP/Acting/TrailNotes.h"
#include "PlimMCP/Acting/TypedInto.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/Files/FileLinks.h"
#include "PlimMCP/Observe/ActionOutcome.h"
#include "PlimMCP/Observe/ActionOutline.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Runner/Targets.h"
#include "PlimMCP/Shell/ScreenTurn.h"
#include "PlimMCP/Shell/ShellJobTool.h"
#include "PlimMCP/Vault/KeyNamesTool.h"
#include "PlimMCP/Vault/KeyReach.h"
#include "PlimMCP/Vault/OwnItems.h"
#include "PlimMCP/Vault/VaultChecks.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::ActionName;
using PlimCore::Admission;
using PlimCore::AgentSurface;
using PlimCore::KeyCombo;
using PlimCore::SessionCore;

/// An action with all that its call says about it.
struct Wanted {
  Action action;
  std::optional<std::string> app = {};        ///< where its input goes, for actions that go to whatever is in front
  std::optional<std::string> workplace = {};  ///< the application that it acts in, as far as it is known
  std::optional<std::string> summary = {};
  std::optional<std::string> replaced = {};  ///< the value that a new one is set in place of
  std::optional<PasswordFill> password = {};
  const PlimTrails::TrailInto* into = nullptr;      ///< where its text goes and nowhere else
  bool goesOn = false;                              ///< as `SessionCore::Request::goesOn`
  std::optional<PlimCore::MenuChoice> chosen = {};  ///< the item of a menu, where it chooses one
  std::optional<PlimCore::LeavingFile> file = {};   ///< that it lets out

  bool inBrowser() const { return PlimCore::surfaceOf(action, app) == AgentSurface::browser; }

  /// What is to be compared with afterwards; missing for what is not checked.
  std::optional<PlimCore::Glance> look(Observer& observer) const {
    if (inBrowser()) return std::nullopt;
    const Action::Names elements = action.elementIDs();
    const auto element = elements.empty() ? std::nullopt : std::optional(elements.front());
    if (PlimCore::ActionCheck::applies(action) || action.as<Action::Menu>()) return observer.glance(element);
    return action.as<Action::Type>() || action.as<Action::Key>() ? observer.quickGlance(element) : std::nullopt;
  }
};

/// A page for the agent browser as a whole gets a tab of its own.
void giveTab(Action& action, PlimCore::AgentDoor door) {
  auto* open = std::get_if<Action::OpenURL>(&action.value);
  if (open && open->bundleID == PlimCore::PlimBrowser::bundleID) {
    open->bundleID = PlimCore::PlimBrowser::app(newTab(door));
  }
}

/// Programs take "~" in an address for different places.
void findHome(Action& action) {
  constexpr std::string_view home = "file://~/";
  auto* open = std::get_if<Action::OpenURL>(&action.value);
  if (open && open->url.starts_with(home))
    open->url.replace(0, home.size(), "file://" + Base::homeFolder().string() + "/");
}

std::optional<std::string> appFor(const Action& action, const JSON::Object& arguments) {
  const auto* set = action.as<Action::SetValue>();
  const bool isFocused = set && set->element == PlimCore::ElementID::focused;
  if (!action.goesToFrontmost() && !isFocused) return std::nullopt;
  std::optional<std::string> app = ToolArguments::optionalString("app", arguments);
  // Of the desktop's fields it is the one in front.
  if (isFocused) return app && PlimCore::PlimBrowser::names(*app) ? app : std::nullopt;
  if (app) return app;
  throw ToolFailure("focus_changed",
                    "which app is this for? Pass app (a bundle id, as observe or after.bundle_id names it); nothing "
                    "was sent");
}

std::optional<std::string> summaryOf(const CoreRunner& runner, const JSON::Object& arguments) {
  std::optional<std::string> summary = ToolArguments::optionalString("summary", arguments);
  return summary ? AgentCardText::said(*summary, runner.filter, runner.policy.agentSummaryChars) : std::nullopt;
}

/// Looks at the value that would be lost.
void guardValue(CoreRunner& runner, const JSON::Object& arguments, Wanted& wanted) {
  auto* set = wanted.action.as<Action::SetValue>();
  if (!set) return;
  const bool inPage = PlimCore::surfaceOf(wanted.action, wanted.app) == AgentSurface::browser;
  ValueNow now = inPage ? valueInPage(runner, set->element, wanted.app) : valueNow(runner, set->element);
  if (!wanted.workplace) wanted.workplace = now.app;
  if (!arguments.isTrue("replace")) PlimMCP::guardValue(runner, now, wanted.workplace);
  wanted.replaced = std::move(now.value);
}

/// Nobody is asked about something that cannot be done.
void checkDoable(CoreRunner& runner, const Caller& caller, Wanted& wanted) {
  Action& action = wanted.action;
  if (auto* password = std::get_if<Action::MakePassword>(&action.value)) {
    if (password->length == 0) password->length = runner.policy.vaultMadeLength;
    if (auto why = action.unusable(runner.policy)) throw ArgumentError(*why);
  }
  if (PlimCore::worksOnVault(action.name()) && !runner.vault) throw ToolFailure("failed", "this computer has no vault");
  const auto* quit = action.as<Action::QuitApp>();
  if (quit && runner.observer && !PlimCore::PlimBrowser::names(quit->bundleID) &&
      !runner.observer->isRunning(quit->bundleID)) {
    throw ToolFailure("failed", "app " + quit->bundleID + " is not running");
  }
  try {
    if (runner.observer) runner.observer->checkDoable(action, wanted.app);
  } catch (const std::exception&) {
    // Who may not do it is told that, and nothing of what is there.
    const SessionCore::Request request{
        .action = action, .by = actorOf(runner, caller, action), .app = wanted.workplace, .inApp = wanted.app};
    if (!runner.core.refusal(request)) throw;
  }
}

/// What the name stands for then must not be lost, whoever kept it while the person was asked.
void keepOnlyNew(Action& action) {
  if (auto* secret = std::get_if<Action::KeepSecret>(&action.value)) secret->onlyNew = true;
  if (auto* file = std::get_if<Action::KeepFile>(&action.value)) file->onlyNew = true;
  if (auto* made = std::get_if<Action::MakePassword>(&action.value)) made->onlyNew = !made->previous;
}

/// The item of a menu that the action chooses, as a click on one in an open menu does.
std::optional<PlimCore::MenuChoice> chosen(CoreRunner& runner, const Wanted& wanted) {
  const auto* menu = wanted.action.as<Action::Menu>();
  const auto* click = wanted.action.as<Action::Click>();
  if (wanted.inBrowser() || (!menu && !click)) return std::nullopt;
  std::string title = menu && !menu->path.empty() ? menu->path.back() : "";
  const auto id = click && click->at.element() ? PlimCore::ElementID::parse(click->at.element()->id) : std::nullopt;
  const std::optional<SnapshotBook::Element> element = id ? runner.seen.element(*id) : std::nullopt;
  if (element && element->node->role != "AXMenuItem") return std::nullopt;
  if (element) title = element->node->label;
  auto its = runner.observer ? runner.observer->chosen(wanted.action, wanted.app) : std::nullopt;
  return its || title.empty() ? std::move(its) : PlimCore::MenuChoice{std::move(title)};
}

Wanted wantedBy(CoreRunner& runner, const Call& call, ActionName name) {
  Wanted wanted{onDisplay(runner, ToolArguments::decode(name, call.arguments))};
  giveTab(wanted.action, runner.door);
  findHome(wanted.action);
  checkElementsApp(runner, wanted.action, call.arguments);
  wanted.app = appFor(wanted.action, call.arguments);
  if (wanted.action.as<Action::AttachFile>() && wanted.action.elementIDs().empty() && !wanted.app && runner.observer) {
    wanted.app = runner.observer->tabWaitingForFile();
  }
  wanted.workplace = workplace(runner, wanted.action, wanted.app);
  wanted.chosen = chosen(runner, wanted);
  if (runner.files) wanted.file = runner.files->leaving(wanted.action, runner.filter);
  wanted.summary = summaryOf(runner, call.arguments);
  guardValue(runner, call.arguments, wanted);
  checkDoable(runner, call.caller, wanted);
  const bool replaces = call.arguments.isTrue("replace");
  checkVaultChange(runner, call.caller, wanted.action, replaces);
  if (!replaces) keepOnlyNew(wanted.action);
  return wanted;
}

/// Why the action was not carried out.
ToolResult refusal(const CoreRunner& runner, const std::string& tool, const Admission& admission) {
  return std::visit(
      Base::ByKind{
          [](const Admission::Denied& it) { return ToolResult::failure("denied", it.reason); },
          [](const Admission::BrowserRefused& it) { return failure(it.refusal); },
          [](const Admission::ScreenBusy& it) {
            return ToolResult::failure(
                "screen_busy",
                fmt::format(
                    "another agent ({}) is doing a task on this computer's screen; it frees within {:.0f} s unless "
                    "that agent goes on there. Retry then. Reads, the plim browser and shell commands that do not "
                    "touch the screen go on meanwhile",
                    it.name, it.freeIn));
          },
          [&](const Admission::StillAsking&) {
            return ToolResult::failure(
                "asked",
                fmt::format("the person has a card for {0} and has not answered yet; call {0} again with the same "
                            "arguments in a little while to take their answer (the card stays up {1} s)",
                            tool, static_cast<int64_t>(runner.policy.agentConfirmTimeout)));
          },
          [&](const Admission::PausedForHuman& it) {
            return ToolResult::failure("paused_for_human",
                                       fmt::format("a person is using the computer; retry after {:.1f} s",
                                                   std::max(0.0, it.until - runner.clock.now())));
          },
          [&](const Base::OneOf<Admission::NotApproved, Admission::NeedsConfirmation, Admission::Allow> auto&) {
            return ToolResult::failure("not_approved", "the person did not approve " + tool + "; do not retry it");
          }},
      admission.value);
}

/// A carried-out action with what was seen and waited around it.
struct Performed {
  Admission admission;
  std::optional<PlimCore::Glance> before = {};
  std::optional<TypedInto> typed = {};
  Waited waited = {};
  PlimCore::StepResult result = {};
};

/// What cards and the history say that it presses. Of an application the last part of its id is its name.
PlimCore::AgentAsk::Pressed pressedBy(const CoreRunner& runner, const Wanted& wanted) {
  const auto* click = wanted.action.as<Action::Click>();
  const auto id = click && click->at.element() ? PlimCore::ElementID::parse(click->at.element()->id) : std::nullopt;
  const std::optional<SnapshotBook::Element> element = id ? runner.seen.element(*id) : std::nullopt;
  const std::string label = wanted.chosen ? wanted.chosen->title : element ? element->node->label : "";
  const std::string app = wanted.inBrowser() ? "" : wanted.workplace.value_or("");
  return {AgentCardText::said(label, runner.filter, runner.policy.agentSummaryChars).value_or(""),
          app.substr(app.rfind('.') + 1)};
}

/// Whether the action closes a tab, and others of its window stay.
bool leavesTabs(CoreRunner& runner, const Wanted& wanted) {
  const auto* key = wanted.action.as<Action::Key>();
  const std::string title = wanted.chosen ? wanted.chosen->title : "";
  const std::optional<KeyCombo> combo = key             ? std::optional(key->combo)
                                        : wanted.chosen ? wanted.chosen->shortcut
                                                        : std::nullopt;
  const bool isTab = combo ? combo->usual() == KeyCombo{"w", {"cmd"}}
                           : Base::containsIgnoringCase(title, "tab") || Base::containsIgnoringCase(title, "탭");
  if (!isTab) return false;
  try {
    const PlimCore::AXSnapshot snapshot = runner.observer->outline({.app = wanted.workplace});
    runner.observer->forget(snapshot.id);
    return PlimCore::AXOutline::find(snapshot.root, {.role = "AXTab"}, 2, snapshot.place(), runner.filter).size() > 1;
  } catch (const std::exception&) {
    return false;  // then the person is asked
  }
}

/// Whether the application ends with the action, though that does not say so itself.
bool endsApp(CoreRunner& runner, const Wanted& wanted) {
  if (wanted.inBrowser()) return false;
  const std::optional<PlimCore::MenuChoice>& item = wanted.chosen;
  if (item && item->ends() && !wanted.action.endsWork()) return true;
  return (item ? item->closes() : wanted.action.closesWindow()) && wanted.workplace && runner.observer &&
         runner.observer->hasOneWindow(*wanted.workplace) && !leavesTabs(runner, wanted);
}

Performed perform(CoreRunner& runner, const Caller& caller, const Wanted& wanted) {
  PlimCore::CallOrder::Place::follow();
  ScreenTask* const* task = ScreenTask::current.get();
  if (task && PlimCore::surfaceOf(wanted.action, wanted.workplace) == AgentSurface::screen) {
    (*task)->step(wanted.action.name());
  }
  SessionCore::Request request{.action = wanted.action,
                               .by = actorOf(runner, caller, wanted.action),
                               .app = wanted.workplace,
                               .inApp = wanted.app,
                               .endsApp = endsApp(runner, wanted),
                               .summary = wanted.summary,
                               .goesOn = wanted.goesOn,
                               .chosen = wanted.chosen,
                               .file = wanted.file};
  const auto pressed = PlimCore::AgentAsk::pressed.with(pressedBy(runner, wanted));
  Performed done;
  const auto result = std::make_shared<PlimCore::StepResult>();
  const auto bound = PlimCore::StepResult::current.with(result);
  ScreenTurn turn = screenTurn(runner, request, [&](std::optional<PlimCore::ScreenWait::Kind> after) {
    const std::optional<std::string>& place = wanted.app ? wanted.app : wanted.workplace;
    if (wanted.into && place) waitForText(runner, *place, *wanted.into);
    if (runner.observer && after != PlimCore::ScreenWait::Kind::otherAgent) done.before = wanted.look(*runner.observer);
    done.typed = lookWhere(runner, wanted.action, place);
    return SessionCore::ShellAnswer{runner.core.submit(request), std::nullopt};
  });
  done.admission = std::move(turn.answer.admission);
  done.waited = std::move(turn.waited);
  done.result = *result;
  if (done.before && done.waited.agent > 0) done.before->focus.text = 0;  // another agent may have written there since
  return done;
}

ToolResult noting(const Waited& waited, ToolResult result) {
  std::vector<std::string> notes;
  if (waited.agent > 0) {
    notes.push_back(fmt::format("another agent ({}) had the screen; this waited {:.1f} s for it, then ran", waited.name,
                                waited.agent));
  }
  if (waited.person > 0) {
    notes.push_back(
        fmt::format("a person was using the computer; this waited {:.1f} s for them, then ran", waited.person));
  }
  if (notes.empty() || !result.structured.object()) return result;
  JSON::Object members = *result.structured.object();
  members["waited"] = Base::joined(notes, "; ");
  result.structured = std::move(members);
  return result;
}

ToolResult answer(CoreRunner& runner, const Call& call, const Wanted& wanted, Performed done) {
  if (auto* names = wanted.action.as<Action::SetKeyNames>()) return switchKeyNames(runner, *names);
  if (auto link = fileLink(wanted.action, call.caller, runner.files, wanted.file)) return std::move(*link);
  if (auto vault = vaultOutcome(runner, call.caller, wanted.action)) {
    return followedByKey(runner, call.caller, wanted.action, std::move(*vault));
  }
  const std::optional<std::string> started = opened(runner, wanted.action);
  if (started && !PlimCore::PlimBrowser::names(started)) runner.starts.opened(*started, runner.clock.now());
  if (auto* copied = wanted.action.as<Action::SetClipboard>(); copied && runner.observer) {
    // A kept value goes into pages by type and set_value alone, whose card names the site.
    const bool isKept = PlimCore::carriesSecret(wanted.action);
    runner.observer->givePages(isKept ? std::nullopt : std::optional(copied->text));
  }
  ToolResult result = outcome(runner, call,
                              {.action = wanted.action,
                               .app = wanted.workplace,
                               .before = done.before,
                               .replaced = wanted.replaced,
                               .result = done.result});
  noteForTrails(runner, call, wanted.action, wanted.workplace, done.typed, result);
  result = notingParts(runner, wanted.action, wanted.password, std::move(result));
  return followedByKey(runner, call.caller, wanted.action, noting(done.waited, std::move(result)));
}

}  // namespace

ToolResult act(CoreRunner& runner, const Call& call, ActionName name, const PlimTrails::TrailInto* into, bool goesOn) {
  if (Base::currentStop().stop_requested()) {
    throw ToolFailure("cancelled", "this call was taken back; nothing more of it is done");
  }
  const Base::Moment::Keeping keeping;
  checkReach(runner, call);  // a step of a kept trail names items that its caller did not
  Wanted wanted = wantedBy(runner, call, name);
  if (auto* names = std::get_if<Action::SetKeyNames>(&wanted.action.value)) {
    if (auto already = findKey(runner, call.caller, *names)) return *already;
  }
  if (auto already = narrowToChanges(runner, call.caller, wanted.action)) return *already;
  wanted.into = into;
  wanted.goesOn = goesOn;
  wanted.password = checkPassword(runner, call.caller, wanted.action, wanted.app);
  Performed done;
  if (auto* shell = wanted.action.as<Action::Shell>()) {
    SessionCore::ShellAnswer ran = shellInTurn(runner, call.caller, shell->command, wanted.summary);
    if (ran.admission.allows() && ran.output) return shellResult(*ran.output, false);
    done.admission = std::move(ran.admission);
  } else {
    try {
      done = perform(runner, call.caller, wanted);
    } catch (const PlimCore::StillOpen& stays) {
      return outcome(runner, call, stays);
    }
  }
  if (!done.admission.allows()) return refusal(runner, call.tool, done.admission);
  return answer(runner, call, wanted, std::move(done));
}

}  // namespace PlimMCP
