#include "PlimHost/Windows/KeyboardWatch.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <set>

#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Windows/Origin.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "System/Processes/Age.h"
#include "System/Processes/Programs.h"

namespace plim_host {

using PlimCore::Activity;
using PlimCore::Deed;
using PlimCore::HandUse;

namespace {

constexpr const PlimCore::ActivitySpans& spans = PlimCore::activitySpans;
/// How long what the person does from elsewhere waits until it is known whose the window in front is.
constexpr double deciding = 1;

/// The window that has the keyboard, and those above it.
struct Stack {
  explicit Stack(Desktop::Windows& windows) : active(windows.active().value_or(Desktop::Window()).number) {
    for (const Desktop::Window& each : windows.windows(true)) {
      if (each.number == active) break;
      if (each.layer == 0) above.insert(each.number);
    }
  }

  uint32_t active;
  std::set<uint32_t> above;
};

}  // namespace

KeyboardWatch::KeyboardWatch(Services services)
    : services_(services), watch_(services.windows.onActive([this](uint32_t window) { activeIs(window); })) {}

void KeyboardWatch::personDid(HandUse what, double at) {
  std::optional<Change> kept;
  {
    Base::Monitor::Hold hold(monitor_);
    does(what, at);
    if (what == HandUse::moves) return;
    const bool hasPressed = std::exchange(hasPressed_, false);
    if (isDeciding_) return;
    if (!kept_) return goesTo(active_);
    if (what == HandUse::picks && hasPressed && !(clicked_ && clicked_->number == kept_->window)) return;
    kept = kept_;
    isDeciding_ = true;
  }
  deciding_.start([this, its = *kept, what] { settle(its, what); });
}

void KeyboardWatch::presses(const Desktop::PersonInput::Touch& touch) {
  using Kind = Desktop::PersonInput::Kind;
  std::optional<Desktop::Window> clicked;
  // At once: a menu closes as soon as something of it is picked, and an agent's window may come up there.
  if (touch.kind == Kind::button) clicked = hasAgents() ? underPointer() : Desktop::Window();
  Base::Monitor::Hold hold(monitor_);
  if (touch.writes) pointer_ = touch.pointer;
  if (touch.kind == Kind::holds) does(Deed::chooses, activity_.now());  // a list of windows shows until Alt is let go
  hasPressed_ = touch.isPress();
  if (hasPressed_) clicked_ = clicked;
}

bool KeyboardWatch::isDecided() const {
  Base::Monitor::Hold hold(monitor_);
  return !isDeciding_;
}

void KeyboardWatch::comeHome() {
  const std::optional<Desktop::Point> pointer = services_.input.pointer();
  Base::within(deciding, 0.005, [this] { return isDecided(); });
  Change kept{0, 0};
  {
    Base::Monitor::Hold hold(monitor_);
    pointer_ = pointer;
    if (isDeciding_ || !kept_) return;
    kept = *kept_;
    isDeciding_ = true;
  }
  const bool isBack = bringBack(kept);
  {
    Base::Monitor::Hold hold(monitor_);
    isDeciding_ = false;
    kept_.reset();
    if (isBack) active_ = home_;  // their keys come before anybody tells so
    goesTo(active_);
  }
  guardKeys();
}

bool KeyboardWatch::goTo(uint32_t window) {
  if (!services_.windows.window(window)) return false;
  Base::within(deciding, 0.005, [this] { return isDecided(); });
  {
    Base::Monitor::Hold hold(monitor_);
    does(HandUse::picks, activity_.now());
    kept_.reset();
    goesTo(window);
  }
  guardKeys();
  return restore(window);
}

void KeyboardWatch::does(Deed what, double at) {
  if (what != HandUse::moves && at - lastPress() >= services_.policy.humanGrace) activity_.note(Deed::returns, {}, at);
  activity_.note(what, {}, at);
}

double KeyboardWatch::lastPress() const {
  return activity_.last({Deed::writes, Deed::confirms, Deed::picks, Deed::chooses});
}

bool KeyboardWatch::isAtWork(double now) const { return now < lastPress() + services_.policy.humanGrace; }

/// What the person did last, but for what only leads to it.
HandUse KeyboardWatch::lastUse() const {
  HandUse last = HandUse::picks;
  for (const HandUse each : {HandUse::writes, HandUse::confirms}) {
    if (activity_.last({each}) > activity_.last({last})) last = each;
  }
  return last;
}

/// When they last did what may bring up a window.
double KeyboardWatch::lastStart() const { return activity_.last({Deed::confirms, Deed::picks}); }

void KeyboardWatch::agentComes(const std::string& app) {
  activity_.note(Deed::works, app);
  follow();
}

void KeyboardWatch::comesUp(uint32_t window) {
  Base::Monitor::Hold one(guarding_);
  uint32_t home = 0;
  {
    Base::Monitor::Hold hold(monitor_);
    const bool isNews = !isDeciding_ && !kept_ && window != active_ && window != home_;
    home = isNews ? home_ : 0;
    raised_ = home ? window : 0;
  }
  if (home) services_.input.keepOut(window, home);
}

void KeyboardWatch::comesUp(const Desktop::App& app) {
  for (const Desktop::Window& each : services_.windows.windows(false)) {
    if (each.pid == app.pid && each.layer == 0) return comesUp(each.number);
  }
}

KeyboardWatch::Command KeyboardWatch::commandStarts() {
  const uint32_t moment = Desktop::serverTime(activity_.now());
  Command command{fmt::format("plim-{}_TIME{}", getpid(), moment), activity_.begin(Deed::runs, moment)};
  follow();
  return command;
}

/// From when the first agent has come.
void KeyboardWatch::follow() {
  {
    Base::Monitor::Hold hold(monitor_);
    if (std::exchange(hasAgents_, true)) return;
  }
  deciding_.start([this] { guardKeys(); });
}

bool KeyboardWatch::hasAgents() const {
  Base::Monitor::Hold hold(monitor_);
  return hasAgents_;
}

double KeyboardWatch::touched(uint32_t window) const { return activity_.last({Deed::uses}, window); }

bool KeyboardWatch::isPersonsTurn(pid_t pid) const {
  const std::optional<Desktop::App> app = services_.apps.ofPid(pid);
  if (!app) return lastPress() > activity_.last({Deed::works, Deed::runs});  // a command, as in a terminal
  double touch = Activity::never;
  for (const Desktop::Window& each : services_.windows.windows(false)) {
    if (each.pid == pid) touch = std::max(touch, touched(each.number));
  }
  return touch > activity_.last({Deed::works}, app->id);
}

bool KeyboardWatch::hasTaken(const std::string& app) const {
  const double taken = activity_.last({Deed::takes}, app);
  return isAtWork(activity_.now()) && taken != Activity::never && taken >= activity_.last({Deed::returns});
}

bool KeyboardWatch::isPersons(uint32_t window) const {
  Base::Monitor::Hold hold(monitor_);
  return window && window == home_;
}

void KeyboardWatch::giveBack(uint32_t before) {
  if (!isPersons(before)) return;
  const std::optional<Desktop::Window> now = services_.windows.active();
  if (now && now->number != before && now->belongsTo != before) restore(before);
}

void KeyboardWatch::keepUncovered() {
  constexpr double step = 0.05;
  {
    Base::Monitor::Hold hold(monitor_);
    const double now = activity_.now();
    if (std::exchange(uncoveredUntil_, now + spans.cover) > now) return;  // a task looks already
  }
  deciding_.start([this, last = Stack(services_.windows)]() mutable {
    while (Base::pause(Base::monotonicClock(), step)) {
      Stack now(services_.windows);
      const auto covers = [&](uint32_t each) {
        if (last.above.contains(each)) return false;
        Change its{each, now.active};
        return whoseIs(factsOf(its, {.last = HandUse::writes})) == Whose::agent;
      };
      const bool mayBe = now.active == last.active && isPersons(now.active);
      if (mayBe && std::ranges::any_of(now.above, covers)) restore(now.active);
      last = std::move(now);
      Base::Monitor::Hold hold(monitor_);
      if (activity_.now() >= uncoveredUntil_) return;
    }
  });
}

void KeyboardWatch::activeIs(uint32_t window) {
  const double now = activity_.now();
  WindowFacts facts{.isNext = isElsewhere(window) && leaveClosed()};
  if (std::optional<Change> change = changeTo(window, now, facts)) {
    const bool mayWrite = facts.last && facts.last != HandUse::picks;
    if (mayWrite && hasAgents() && !isRaised(window)) services_.input.keepOut(window, 0);
    if (decide(*change, facts, now)) return;  // their own is on its way, and tells so itself
  }
  if (window) guardKeys();  // none is active while one comes up
}

/// Whether an agent is bringing it up, and the keys are kept out already.
bool KeyboardWatch::isRaised(uint32_t window) const {
  Base::Monitor::Hold hold(monitor_);
  return raised_ == window;
}

/// Asked first: most news tell what is known, and who lags behind with them takes an earlier one for the person's
/// doing.
bool KeyboardWatch::isElsewhere(uint32_t window) const {
  Base::Monitor::Hold hold(monitor_);
  return window && window != active_ && window != home_;
}

/// Whether the window in which the person worked has closed, as a dialog does. They are in the one before it then:
/// which comes to the front is the manager's choice, not theirs, and may be an agent's that had the keyboard for a
/// moment.
bool KeyboardWatch::leaveClosed() {
  const uint32_t closed = [this] {
    Base::Monitor::Hold hold(monitor_);
    return home_;
  }();
  if (!closed || !isClosed(closed)) return false;
  uint32_t before = 0;
  for (const Desktop::Window& each : services_.windows.windows(true)) {
    if (touched(each.number) > (before ? touched(before) : Activity::never)) before = each.number;
  }
  Base::Monitor::Hold hold(monitor_);
  if (!before || home_ != closed) return false;
  home_ = before;
  return true;
}

/// Also a dialog that is about to: it no longer shows, and what it belongs to does.
bool KeyboardWatch::isClosed(uint32_t window) const {
  const std::optional<Desktop::Window> its = services_.windows.window(window);
  if (!its || its->onScreen || its->minimised || !its->belongsTo) return !its;
  const std::optional<Desktop::Window> owner = services_.windows.window(its->belongsTo);
  return owner && owner->onScreen;
}

/// What is to be decided now that this window is active.
std::optional<KeyboardWatch::Change> KeyboardWatch::changeTo(uint32_t window, double now, WindowFacts& facts) {
  Base::Monitor::Hold hold(monitor_);
  if (window == active_) return std::nullopt;
  active_ = window;
  if (kept_) left_ = *std::exchange(kept_, std::nullopt);
  const Change left = window ? std::exchange(left_, {0, 0}) : Change{0, 0};
  if (!home_ && now < lastPress() + spans.click) goesTo(window);  // their first click is heard before what it did
  if (!window || !home_ || window == home_) return std::nullopt;
  if (isAtWork(now)) facts.last = lastUse();
  facts.isChosen = now < lastPress() + spans.click;
  facts.mayBeStarted =
      !facts.last && now < lastStart() + spans.start && activity_.begun({Deed::works, Deed::runs}) < lastStart();
  isDeciding_ = true;
  return Change{window, home_, left.app, left.window};
}

/// Until then nothing that the person does says where they are at work. Whether it goes back, which takes a while: the
/// next one may come up meanwhile.
bool KeyboardWatch::decide(Change change, WindowFacts facts, double since) {
  const std::string left = change.app;
  facts = factsOf(change, facts);
  const Whose whose = whoseIs(facts);
  const bool isAgents = whose == Whose::agent;
  const bool isApart = isAgents && services_.windows.isKeyboardApart();  // the window gets none of their keys now
  const bool isNext = hasClosed(change) && !(isAgents && change.app == left);
  if (isNext) change.app = left;
  if (!isNext && !(isAgents && facts.last && !isApart)) {
    Base::Monitor::Hold hold(monitor_);
    isDeciding_ = false;
    if (active_ != change.window) return false;
    if (whose == Whose::person) home_ = active_;
    if (whose == Whose::person && facts.isChosen && facts.last == HandUse::picks) goesTo(active_);
    if (!isAgents) return false;
    kept_ = change;  // the person rests, and may look at what the agent does there
    if (isApart || lastPress() <= since || lastUse() == HandUse::picks) return false;
  }
  keepHome(change);  // they write, or did so just now
  {
    Base::Monitor::Hold hold(monitor_);
    isDeciding_ = false;
    if (!kept_ && active_ == change.window) active_ = change.home;  // their next key may come before anybody tells so
  }
  deciding_.start([this, change] {
    if (returnTo(change.home)) return;
    const std::optional<Desktop::Window> now = services_.windows.active();
    if (!now || now->number != change.window) return;
    Base::Monitor::Hold hold(monitor_);  // their next key tries again
    if (!kept_ && active_ == change.home) kept_ = change, active_ = change.window;
  });
  return true;
}

/// The person did something while their keys stay out of the active window. What they wrote on a keyboard of this
/// machine has gone to their own already; who works from elsewhere gets that back now.
void KeyboardWatch::settle(const Change& kept, HandUse what) {
  if (services_.windows.isKeyboardApart()) {
    Base::Monitor::Hold hold(monitor_);
    isDeciding_ = false;
    return;
  }
  bool goes = false;
  if (what == HandUse::picks) {
    goes = underPointer().number == kept.window;
  } else {
    goes = !bringBack(kept) && !services_.windows.window(kept.home);  // else the next key tries again
  }
  {
    Base::Monitor::Hold hold(monitor_);
    isDeciding_ = false;
    if (goes && active_ == kept.window) {
      kept_.reset();
      goesTo(active_);
    }
  }
  guardKeys();
}

/// Has the desktop do as `kept_` says now, from when the first agent has come.
void KeyboardWatch::guardKeys() {
  if (!hasAgents()) return;
  Base::Monitor::Hold one(guarding_);
  Change kept{0, 0};
  {
    Base::Monitor::Hold hold(monitor_);
    raised_ = 0;
    kept = kept_ ? *kept_ : Change{0, active_};  // others may just have come up
  }
  services_.input.keepOut(kept.window, kept.home);
}

void KeyboardWatch::goesTo(uint32_t window) {
  if (!window) return;
  home_ = window;
  activity_.note(Deed::uses, window, lastPress());
}

/// Whether an agent's window has gone that had the keyboard while the person rested. Some managers go on with the
/// topmost one then, which may be plim's own, where a space presses a button.
bool KeyboardWatch::hasClosed(const Change& change) const {
  const auto shows = [&](uint32_t window) {
    const std::optional<Desktop::Window> its = services_.windows.window(window);
    return its && its->onScreen;
  };
  return change.before && !shows(change.before) && shows(change.home);
}

/// All that tells whose the window is, beside what is known already. Names the application in `change`.
WindowFacts KeyboardWatch::factsOf(Change& change, WindowFacts facts) {
  const std::optional<Desktop::Window> its = services_.windows.window(change.window);
  std::optional<Desktop::Window> theirs = services_.windows.window(change.home);
  if (!(theirs && theirs->onScreen) && leaveClosed()) {  // only just now, as a dialog does that they answered
    facts.isNext = true;
    {
      Base::Monitor::Hold hold(monitor_);
      change.home = home_;
    }
    theirs = services_.windows.window(change.home);
  }
  facts.isOurs = !theirs || !its || its->pid <= 0 || isOurs(its->pid);
  if (facts.isOurs) return facts;
  facts.asked = askedFor(change.window);
  const bool isCommands = facts.asked == WindowFacts::Asked::byCommand;
  facts.isUncalled = isCommands && !isCalled(*theirs, *its);
  facts.isOfNew = !isCommands && isJustStarted(*its);
  facts.isOfStep = !isCommands && isOfAgentsStep(*theirs, *its);
  if (facts.last == HandUse::picks && !facts.isUnasked()) return facts;  // nothing else counts

  const std::optional<Desktop::App> app = services_.apps.ofPid(its->pid);
  change.app = app ? app->id : "pid " + std::to_string(its->pid);
  facts.isPointedAt = hasMovedInto(its->frame);
  facts.isBlocking = its->blocks(*theirs);
  facts.isLeft = !theirs->onScreen;
  facts.isHandsOff = services_.policy.agentHandsOffApps.contains(change.app);
  if (isCommands) return facts;  // the person's keys wait, and the rest takes time

  if (const std::optional<std::string> worked = workedIn(its->pid)) {
    change.app = *worked;
    facts.hasWorked = true;
  }
  const std::optional<Desktop::App> home = services_.apps.ofPid(theirs->pid);
  facts.isInTerminal = home && home->terminal;
  facts.isSameProgram = its->pid == theirs->pid;
  facts.isOpened = isOpenedByPerson(*its);
  facts.isDialog = Desktop::isDialog(its->number);
  facts.isOfCommand = System::isInAgentShell(its->pid) && isOnly(*its);
  facts.hasRun = activity_.now() < activity_.last({Deed::runs}) + spans.command;
  return facts;
}

WindowFacts::Asked KeyboardWatch::askedFor(uint32_t window) const {
  using Asked = WindowFacts::Asked;
  const std::optional<uint32_t> moment = Desktop::askedForAt(window);
  const Desktop::Told told = Desktop::toldBy(window);
  const bool isKey = told == Desktop::Told::lastKey;
  if (!moment) return isKey ? Asked::byKey : Asked::byNone;  // no key was pressed there yet
  if (activity_.last({Deed::runs}, *moment) != Activity::never) return Asked::byCommand;
  const double now = activity_.now(), asked = now - Desktop::secondsSince(*moment, now);
  const bool isPress = asked > lastStart() - spans.unheard && asked < lastStart() + spans.tick;
  if (isPress && !isKey) return Asked::byPress;
  // Some bring theirs up again once the document is there.
  const double taken = activity_.last({Deed::takes}, window);
  if (now < taken + spans.effect && taken > touched(window)) return Asked::byCommand;
  if (isPress) return Asked::byKey;
  // A letter that they wrote there since then hides the moment of a command.
  return told == Desktop::Told::asker && now > asked + spans.command ? Asked::byNone : Asked::other;
}

/// Whether the person's press just now led to another window than their own, and to this one: by a click there or on a
/// panel, or a shortcut. What has only just come up is not what they aimed at.
bool KeyboardWatch::isCalled(const Desktop::Window& theirs, const Desktop::Window& its) {
  const double now = activity_.now(), came = activity_.last({Deed::opens}, its.number);
  if (came == Activity::never) activity_.note(Deed::opens, its.number);
  const std::optional<Desktop::Window> clicked = lastClicked();
  const double press = clicked ? lastPress() : activity_.last({Deed::chooses});
  if (now < came + spans.aim || now >= press + spans.click) return false;
  return !clicked || clicked->number == its.number || (clicked->number && clicked->pid != theirs.pid);
}

/// Whether it comes up for the first time, in a program that a command of an agent has just started. Nobody can have
/// chosen it yet, unless it lies where they clicked.
bool KeyboardWatch::isJustStarted(const Desktop::Window& its) {
  if (System::ageOf(its.pid) > spans.start || !System::isInAgentShell(its.pid)) return false;
  Base::Monitor::Hold hold(monitor_);
  const bool isFirst = std::exchange(started_, its.pid) != its.pid;
  return isFirst && !(clicked_ && clicked_->number == its.number);
}

/// Whether an agent, in the midst of a step, brings it up just as the person has clicked into their own.
bool KeyboardWatch::isOfAgentsStep(const Desktop::Window& theirs, const Desktop::Window& its) const {
  const std::optional<Desktop::Window> clicked = lastClicked();
  if (its.pid == theirs.pid || !clicked || clicked->number != theirs.number) return false;
  const std::optional<Desktop::App> app = services_.apps.ofPid(its.pid);
  return app && activity_.now() < activity_.last({Deed::works}, app->id) + spans.step;
}

/// The application of the process in which an agent has lately worked, or that of what started it.
std::optional<std::string> KeyboardWatch::workedIn(pid_t pid) const {
  const auto hasOne = [&, now = activity_.now()](const std::string& app) {
    return now < activity_.last({Deed::works}, app) + spans.agent;
  };
  const std::optional<Desktop::App> app = services_.apps.ofPid(pid);
  const std::string id = app ? app->id : "pid " + std::to_string(pid);
  if (hasOne(id)) return id;
  for (const Desktop::App& each : services_.apps.running()) {  // a letter opens a table, in one office program
    if (each.pid == pid && hasOne(each.id)) return each.id;
  }
  const bool isStarted = std::ranges::any_of(System::ancestorsOf(pid), [&](pid_t each) {  // as for its help
    const std::optional<Desktop::App> starter = services_.apps.ofPid(each);
    return starter && hasOne(starter->id);
  });
  return isStarted ? std::optional(id) : std::nullopt;
}

/// Whether its program shows no other.
bool KeyboardWatch::isOnly(const Desktop::Window& its) const {
  return std::ranges::none_of(services_.windows.windows(false), [&](const Desktop::Window& each) {
    return each.pid == its.pid && each.number != its.number;
  });
}

/// Whether it is the first window of a program that they started, also where that took its time, as a line of commands
/// in their terminal does.
bool KeyboardWatch::isOpenedByPerson(const Desktop::Window& its) const {
  const double age = System::ageOf(its.pid), since = activity_.now() - age;
  if (since > lastStart() - spans.tick && since < lastStart() + spans.launch) return true;
  if (age > spans.lateStart || System::isInAgentShell(its.pid) || !isOnly(its)) return false;
  const std::vector<pid_t> starters = System::ancestorsOf(its.pid);
  return std::ranges::any_of(services_.windows.windows(false), [&](const Desktop::Window& each) {
    return touched(each.number) != Activity::never && std::ranges::count(starters, each.pid) > 0;
  });
}

/// Until their own has the keyboard, the person's first key takes it there.
void KeyboardWatch::keepHome(const Change& change) {
  logLine(fmt::format("keyboard: a window of {} took it from the person at work; it goes back", change.app));
  activity_.note(Deed::takes, change.app);
  activity_.note(Deed::takes, change.window);
  // A key that is held up goes home first: it would be lost where this takes the other window out of sight.
  services_.input.keepOut(change.window, change.home);
}

bool KeyboardWatch::bringBack(const Change& change) {
  keepHome(change);
  return returnTo(change.home);
}

std::optional<Desktop::Window> KeyboardWatch::lastClicked() const {
  Base::Monitor::Hold hold(monitor_);
  return clicked_;
}

/// The window, menu or panel that a click there goes to; one without a number for none.
Desktop::Window KeyboardWatch::underPointer() const {
  const std::optional<Desktop::Point> pointer = services_.input.pointer();
  for (const Desktop::Window& each : services_.windows.windows(true)) {
    if (pointer && each.frame.contains(*pointer)) return each;
  }
  return {};
}

/// Where the keyboard follows the pointer, moving it there is a choice.
bool KeyboardWatch::hasMovedInto(const Desktop::Rectangle& frame) const {
  const std::optional<Desktop::Point> now = services_.input.pointer();
  Base::Monitor::Hold hold(monitor_);
  const bool hasMoved =
      activity_.now() < std::max(lastPress(), activity_.last({Deed::moves})) + services_.policy.humanGrace;
  return hasMoved && now && pointer_ && now != pointer_ && frame.contains(*now);
}

/// Also where that has closed meanwhile, as a dialog does with their answer: then they are in the one before it.
bool KeyboardWatch::returnTo(uint32_t home) {
  if (restore(home)) return true;
  if (services_.windows.window(home)) return false;
  leaveClosed();
  const uint32_t before = [this] {
    Base::Monitor::Hold hold(monitor_);
    return home_;
  }();
  return before != home && restore(before);
}

bool KeyboardWatch::restore(uint32_t window) {
  const bool isBack = services_.windows.raise(window) == Desktop::Code::ok;
  if (!isBack) logLine("keyboard: the person's window did not get it back");
  return isBack;
}

}  // namespace plim_host
