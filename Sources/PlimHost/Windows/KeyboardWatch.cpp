#include "PlimHost/Windows/KeyboardWatch.h"

#include <fmt/format.h>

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

using PlimCore::AppWindows;
using PlimCore::HandUse;

namespace {

/// How long after an agent was in an application its windows may still come up for it.
constexpr double late = 120;
/// The same after a command.
constexpr double afterCommand = 3;
/// How soon a window comes to the front that the person chose.
constexpr double atOnce = 0.5;
/// How long a program may take that the person has started.
constexpr double starting = 3;
/// How long what the person does from elsewhere waits until it is known whose the window in front is.
constexpr double deciding = 1;
/// How soon after a click or Return the program runs that it starts, however long its window takes.
constexpr double launching = 1;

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
    if (what == HandUse::moves) return void(lastMove_ = at);
    worksAt(at);
    last_ = what;
    if (what != HandUse::writes) lastStart_ = at;
    const std::optional<uint32_t> picked = std::exchange(picked_, std::nullopt);
    if (isDeciding_ || (kept_ && what == HandUse::picks && picked && picked != kept_->window)) return;
    if (!kept_) return goesTo(active_);
    kept = kept_;
    isDeciding_ = true;
  }
  deciding_.start([this, its = *kept, what] { settle(its, what); });
}

void KeyboardWatch::presses(const Desktop::PersonInput::Touch& touch) {
  using Kind = Desktop::PersonInput::Kind;
  const auto isKept = [&] {
    Base::Monitor::Hold hold(monitor_);
    return kept_.has_value();
  };
  // A menu closes as soon as something of it is picked.
  const uint32_t picked = touch.kind == Kind::button && isKept() ? underPointer() : 0;
  Base::Monitor::Hold hold(monitor_);
  if (touch.writes) pointer_ = touch.pointer;
  if (touch.kind == Kind::holds) worksAt(clock_.now());  // a list of windows shows until Alt is let go
  picked_ = touch.isPress() ? std::optional(picked) : std::nullopt;
  if (touch.isPress()) hasClicked_ = touch.kind == Kind::button;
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
    if (isBack) active_ = kept.home;  // their keys come before anybody tells so
    goesTo(active_);
  }
  guardKeys();
}

bool KeyboardWatch::goTo(uint32_t window) {
  if (!services_.windows.window(window)) return false;
  Base::within(deciding, 0.005, [this] { return isDecided(); });
  {
    Base::Monitor::Hold hold(monitor_);
    worksAt(clock_.now());
    last_ = HandUse::picks;
    kept_.reset();
    goesTo(window);
  }
  guardKeys();
  return restore(window);
}

void KeyboardWatch::worksAt(double at) {
  if (at - lastAt_ >= services_.policy.humanGrace) workSince_ = at;
  lastAt_ = at;
}

void KeyboardWatch::agentComes(const std::string& app) {
  agentActs();
  Base::Monitor::Hold hold(monitor_);
  agents_[app] = lastAgent_;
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

void KeyboardWatch::commandStarts() {
  agentActs();
  Base::Monitor::Hold hold(monitor_);
  command_ = lastAgent_;
}

void KeyboardWatch::agentActs() {
  Base::Monitor::Hold hold(monitor_);
  const bool isFirst = lastAgent_ == AppWindows::never;
  lastAgent_ = clock_.now();
  if (!isFirst) return;
  deciding_.start([this] {
    guardKeys();
    services_.apps.installed();  // read for the first time that takes long, and a key of the person may wait for it
  });
}

bool KeyboardWatch::hasAgents() const {
  Base::Monitor::Hold hold(monitor_);
  return lastAgent_ != AppWindows::never;
}

double KeyboardWatch::touched(uint32_t window) const {
  Base::Monitor::Hold hold(monitor_);
  const auto found = touched_.find(window);
  return found == touched_.end() ? AppWindows::never : found->second;
}

bool KeyboardWatch::hasTaken(const std::string& app) const {
  Base::Monitor::Hold hold(monitor_);
  const auto found = taken_.find(app);
  const bool isAtWork = clock_.now() < lastAt_ + services_.policy.humanGrace;
  return isAtWork && found != taken_.end() && found->second >= workSince_;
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
  constexpr double coming = 3, step = 0.05;
  {
    Base::Monitor::Hold hold(monitor_);
    const double now = clock_.now();
    if (std::exchange(uncoveredUntil_, now + coming) > now) return;  // a task looks already
  }
  deciding_.start([this, last = Stack(services_.windows)]() mutable {
    while (Base::pause(clock_, step)) {
      Stack now(services_.windows);
      const auto covers = [&](uint32_t each) {  // what plim itself asks has to show
        const std::optional<Desktop::Window> its =
            last.above.contains(each) ? std::nullopt : services_.windows.window(each);
        return its && !isOurs(its->pid) && agentsApp(*its, HandUse::writes);
      };
      const bool mayBe = now.active == last.active && isPersons(now.active);
      if (mayBe && std::ranges::any_of(now.above, covers)) restore(now.active);
      last = std::move(now);
      Base::Monitor::Hold hold(monitor_);
      if (clock_.now() >= uncoveredUntil_) return;
    }
  });
}

void KeyboardWatch::activeIs(uint32_t window) {
  const double now = clock_.now();
  const bool unasked = isElsewhere(window) && (leaveClosed() || isJustStarted(window) || isOfAgentsStep(window));
  std::optional<HandUse> last;  // while they are at work
  const std::optional<Change> change = changeTo(window, now, unasked, last);
  if (change && last && hasAgents() && !isRaised(window)) services_.input.keepOut(window, 0);
  if (change) last || hasClosed(*change) ? decide(*change, last) : keepOut(*change, now);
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
  const auto now = [this] {
    Base::Monitor::Hold hold(monitor_);
    return std::pair(home_, touched_);
  };
  const auto [closed, touched] = now();
  if (!closed || services_.windows.window(closed)) return false;
  uint32_t before = 0;
  for (const Desktop::Window& each : services_.windows.windows(true)) {
    const auto found = touched.find(each.number);
    if (found != touched.end() && (!before || found->second > touched.at(before))) before = each.number;
  }
  Base::Monitor::Hold hold(monitor_);
  if (!before || home_ != closed) return false;
  home_ = before;
  return true;
}

/// Whether it comes up for the first time, in a program that a command of an agent has just started. Nobody can have
/// chosen it yet, unless it lies where they clicked.
bool KeyboardWatch::isJustStarted(uint32_t window) {
  constexpr double just = 3;
  const std::optional<Desktop::Window> its = services_.windows.window(window);
  if (!its || its->pid <= 0 || System::ageOf(its->pid) > just || !System::isInAgentShell(its->pid)) return false;
  const std::optional<Desktop::Point> pointer = services_.input.pointer();
  Base::Monitor::Hold hold(monitor_);
  const bool isFirst = std::exchange(started_, its->pid) != its->pid;
  return isFirst && !(hasClicked_ && pointer && its->frame.contains(*pointer));
}

/// Whether an agent, in the midst of a step, brings it up just as the person has clicked into their own.
bool KeyboardWatch::isOfAgentsStep(uint32_t window) const {
  constexpr double step = 1;
  const uint32_t home = [&] {
    Base::Monitor::Hold hold(monitor_);
    return hasClicked_ ? home_ : 0;
  }();
  const std::optional<Desktop::Window> theirs = services_.windows.window(home), its = services_.windows.window(window);
  const std::optional<Desktop::Point> pointer = services_.input.pointer();
  if (!theirs || !its || !pointer || its->pid == theirs->pid) return false;
  if (!theirs->frame.contains(*pointer) || its->frame.contains(*pointer)) return false;
  const std::optional<Desktop::App> app = services_.apps.ofPid(its->pid);
  Base::Monitor::Hold hold(monitor_);
  const auto found = app ? agents_.find(app->id) : agents_.end();
  return found != agents_.end() && clock_.now() < found->second + step;
}

/// What is to be decided now that this window is active.
std::optional<KeyboardWatch::Change> KeyboardWatch::changeTo(uint32_t window, double now, bool unasked,
                                                             std::optional<HandUse>& last) {
  Base::Monitor::Hold hold(monitor_);
  if (window == active_) return std::nullopt;
  active_ = window;
  if (kept_) left_ = *std::exchange(kept_, std::nullopt);
  const Change left = window ? std::exchange(left_, {0, 0}) : Change{0, 0};
  const bool isAtWork = now < lastAt_ + services_.policy.humanGrace;
  const bool hasPicked = isAtWork && last_ == HandUse::picks && !unasked;
  if (hasPicked && now < lastAt_ + atOnce) goesTo(window);
  const bool mayBeStarted = !isAtWork && now < lastStart_ + starting && lastAgent_ < lastStart_;
  if (!window || !home_ || window == home_ || hasPicked || mayBeStarted) return std::nullopt;
  if (isAtWork) last = last_;
  isDeciding_ = true;
  return Change{window, home_, left.app, left.window, unasked};
}

/// Until then nothing that the person does says where they are at work.
void KeyboardWatch::decide(Change change, std::optional<HandUse> last) {
  const bool isTaken = hasClosed(change) || isAgents(change, last), isBack = isTaken && bringBack(change);
  Base::Monitor::Hold hold(monitor_);
  isDeciding_ = false;
  if (active_ != change.window) return;
  if (!isTaken) home_ = active_;
  if (isBack) active_ = change.home;  // their next key may come before anybody tells so
}

/// The person rests, and may look at what the agent does there.
void KeyboardWatch::keepOut(Change change, double since) {
  const bool isKept = isAgents(change, std::nullopt), isTheirs = !isKept && isOpenedByPerson(change.window);
  {
    Base::Monitor::Hold hold(monitor_);
    isDeciding_ = false;
    if (isTheirs && active_ == change.window) home_ = active_;  // whatever comes up before their next key
    if (!isKept || active_ != change.window) return;
    kept_ = change;
    if (lastAt_ <= since || last_ == HandUse::picks) return;
  }
  bringBack(change);  // they wrote on just now
}

/// The person did something while their keys stay out of the active window. What they wrote on a keyboard of this
/// machine has gone to their own already; who works from elsewhere gets that back now.
void KeyboardWatch::settle(const Change& kept, HandUse what) {
  bool goes = false;
  if (what == HandUse::picks) {
    goes = underPointer() == kept.window;
  } else {
    goes = !bringBack(kept);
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
    if (kept_) kept = *kept_;
  }
  services_.input.keepOut(kept.window, kept.home);
}

void KeyboardWatch::goesTo(uint32_t window) {
  constexpr size_t most = 500;
  if (!window) return;
  if (touched_.size() >= most) touched_.clear();
  home_ = window;
  touched_[window] = lastAt_;
}

/// Whether an agent's window has gone that had the keyboard while the person rested. Some managers go on with the
/// topmost one then, which may be plim's own, where a space presses a button.
bool KeyboardWatch::hasClosed(const Change& change) const {
  const auto shows = [&](uint32_t window) {
    const std::optional<Desktop::Window> its = services_.windows.window(window);
    return its && its->onScreen;
  };
  return change.before && !shows(change.before) && shows(change.home) && !isSameAgents(change);
}

/// Whether the agent goes on in that window, as behind its dialog.
bool KeyboardWatch::isSameAgents(const Change& change) const {
  const std::optional<Desktop::Window> its = services_.windows.window(change.window);
  return its && its->pid > 0 && !isOurs(its->pid) && agentsApp(*its, std::nullopt) == change.app;
}

/// Whether the window has the keyboard through an agent, and not as the person wanted it; `last` is what they did while
/// they are at work. Tells the application.
bool KeyboardWatch::isAgents(Change& change, std::optional<HandUse> last) const {
  const std::optional<Desktop::Window> theirs = services_.windows.window(change.home),
                                       its = services_.windows.window(change.window);
  if (!theirs || !its || its->pid <= 0 || isOurs(its->pid) || its->blocks(*theirs)) return false;
  if (change.unasked && its->pid == theirs->pid) return false;
  if ((last && !theirs->onScreen) || isAskedForByPerson(change.window)) return false;
  const std::optional<std::string> app = agentsApp(*its, last);
  if (!app || services_.policy.agentHandsOffApps.contains(*app) || hasMovedInto(its->frame)) return false;
  change.app = *app;
  if (last != HandUse::confirms || change.unasked) return true;
  const std::optional<Desktop::App> program = services_.apps.ofPid(theirs->pid);
  return theirs->pid != its->pid && !(program && program->terminal);
}

bool KeyboardWatch::bringBack(const Change& change) {
  logLine(fmt::format("keyboard: a window of {} took it from the person at work; it goes back", change.app));
  {
    Base::Monitor::Hold hold(monitor_);
    taken_[change.app] = clock_.now();
  }
  // A key that is held up goes home first: it would be lost where this takes the other window out of sight.
  services_.input.keepOut(change.window, change.home);
  return restore(change.home);
}

/// Whether a program that runs since then is likely to be what the person opened last.
bool KeyboardWatch::isStartedByPerson(double since) const {
  constexpr double tick = 0.02;
  Base::Monitor::Hold hold(monitor_);
  return since > lastStart_ - tick && since < lastStart_ + launching;
}

/// Whether it is the first window of a program that they started, also where that took its time, as a line of commands
/// in their terminal does.
bool KeyboardWatch::isOpenedByPerson(uint32_t window) const {
  constexpr double fresh = 10;
  const std::optional<Desktop::Window> its = services_.windows.window(window);
  if (!its || its->pid <= 0) return false;
  const double age = System::ageOf(its->pid);
  if (isStartedByPerson(clock_.now() - age)) return true;
  if (age > fresh || System::isInAgentShell(its->pid)) return false;
  const std::vector<pid_t> starters = System::ancestorsOf(its->pid);
  bool isTheirs = false;
  for (const Desktop::Window& each : services_.windows.windows(false)) {
    if (each.pid == its->pid && each.number != window) return false;
    isTheirs = isTheirs || (touched(each.number) != AppWindows::never && std::ranges::count(starters, each.pid) > 0);
  }
  return isTheirs;
}

/// Whether it came up for their last click or Return, in a program that may have run before, and be an agent's as well.
bool KeyboardWatch::isAskedForByPerson(uint32_t window) const {
  constexpr double tick = 0.02, unheard = 0.1;  // the server knows of a press before this does
  const double asked = Desktop::askedForAt(window).value_or(AppWindows::never);
  Base::Monitor::Hold hold(monitor_);
  return asked > lastStart_ - unheard && asked < lastStart_ + tick;
}

/// The application of a window, when an agent may have had a hand in what it shows; `last` as for `isAgents`.
std::optional<std::string> KeyboardWatch::agentsApp(const Desktop::Window& its, std::optional<HandUse> last) const {
  const pid_t pid = its.pid;
  const std::optional<Desktop::App> app = services_.apps.ofPid(pid);
  const std::string id = app ? app->id : "pid " + std::to_string(pid);
  const double now = clock_.now();
  // A command asks a program that runs already for a document, perhaps at its end. What else asks the person something,
  // as for a password, gets their answer, which must not stand in their letter; unless they just write there.
  const bool mayBeOfCommand =
      !isOpenedByPerson(its.number) && (last == HandUse::writes || !Desktop::isDialog(its.number));
  const bool hasCommandRun = services_.hasCommandRun(afterCommand);
  auto hadOne = [&](const std::string& each) {
    Base::Monitor::Hold hold(monitor_);
    const auto found = agents_.find(each);
    return (mayBeOfCommand && (hasCommandRun || now < command_ + afterCommand)) ||
           (found != agents_.end() && now < found->second + late);
  };
  if (hadOne(id) || System::isInAgentShell(pid)) return id;
  for (const Desktop::App& each : services_.apps.running()) {  // a letter opens a table, in one office program
    if (each.pid == pid && hadOne(each.id)) return each.id;
  }
  // What a program starts, as for its help.
  const bool isStarted = std::ranges::any_of(System::ancestorsOf(pid), [&](pid_t each) {
    const std::optional<Desktop::App> starter = services_.apps.ofPid(each);
    return starter && hadOne(starter->id);
  });
  return isStarted ? std::optional(id) : std::nullopt;
}

/// The window, menu or panel that a click there goes to; 0 for none.
uint32_t KeyboardWatch::underPointer() const {
  const std::optional<Desktop::Point> pointer = services_.input.pointer();
  for (const Desktop::Window& each : services_.windows.windows(true)) {
    if (pointer && each.frame.contains(*pointer)) return each.number;
  }
  return 0;
}

/// Where the keyboard follows the pointer, moving it there is a choice.
bool KeyboardWatch::hasMovedInto(const Desktop::Rectangle& frame) const {
  const std::optional<Desktop::Point> now = services_.input.pointer();
  Base::Monitor::Hold hold(monitor_);
  const bool hasMoved = clock_.now() < std::max(lastAt_, lastMove_) + services_.policy.humanGrace;
  return hasMoved && now && pointer_ && now != pointer_ && frame.contains(*now);
}

bool KeyboardWatch::restore(uint32_t window) {
  const bool isBack = services_.windows.raise(window) == Desktop::Code::ok;
  if (!isBack) logLine("keyboard: the person's window did not get it back");
  return isBack;
}

}  // namespace plim_host
