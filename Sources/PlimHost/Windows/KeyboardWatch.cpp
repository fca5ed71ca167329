#include "PlimHost/Windows/KeyboardWatch.h"

#include <fmt/format.h>

#include <algorithm>

#include "Desktop/Apps/Apps.h"
#include "Desktop/Input/Input.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "System/Processes/Programs.h"

namespace plim_host {

using PlimCore::AppWindows;
using PlimCore::HandUse;

namespace {

/// How long after an agent was in an application its windows may still come up for it.
constexpr double late = 120;
/// The same after the start of a command.
constexpr double afterCommand = 3;
/// How soon a window comes to the front that the person chose.
constexpr double atOnce = 0.5;
/// How long a program may take that the person has started.
constexpr double starting = 3;
/// Who writes on that soon has not seen the new window.
constexpr double glance = 1;

}  // namespace

KeyboardWatch::KeyboardWatch(Services services)
    : services_(services), watch_(services.windows.onActive([this](uint32_t window) { activeIs(window); })) {}

void KeyboardWatch::personDid(HandUse what, double at) {
  if (what == HandUse::moves) return;
  constexpr size_t most = 500;
  uint32_t from = 0, by = 0;
  {
    Base::Monitor::Hold hold(monitor_);
    if (at - lastAt_ >= services_.policy.humanGrace) workSince_ = at;
    last_ = what;
    lastAt_ = at;
    if (what == HandUse::picks) lastPick_ = at;
    if (isDeciding_) return;
    const bool isForLast = std::exchange(isUnasked_, false) && what != HandUse::picks && at < came_ + glance;
    if (isForLast && home_ && home_ != active_) {
      from = home_;
      by = active_;
      isDeciding_ = true;
    } else if (active_) {
      if (touched_.size() >= most) touched_.clear();
      home_ = active_;
      touched_[active_] = at;
    }
  }
  // The window came before the key, so Return did not bring it up.
  if (from) deciding_.start([this, from, by] { decide(from, by, HandUse::writes); });
}

void KeyboardWatch::pointerIs(Desktop::Point at) {
  Base::Monitor::Hold hold(monitor_);
  pointer_ = at;
}

void KeyboardWatch::agentComes(const std::string& app) {
  Base::Monitor::Hold hold(monitor_);
  agents_[app] = clock_.now();
}

void KeyboardWatch::commandStarts() {
  Base::Monitor::Hold hold(monitor_);
  command_ = clock_.now();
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

void KeyboardWatch::activeIs(uint32_t window) {
  uint32_t home = 0;
  HandUse last = HandUse::picks;
  {
    Base::Monitor::Hold hold(monitor_);
    if (window == active_) return;
    const double now = clock_.now();
    active_ = window;
    came_ = now;
    isUnasked_ = now > lastPick_ + starting;
    if (!window || window == home_) return;
    const bool isAtWork = now < lastAt_ + services_.policy.humanGrace;
    if (last_ == HandUse::picks && now < lastAt_ + atOnce) {
      home_ = window;
      touched_[window] = now;
    }
    if (!isAtWork || last_ == HandUse::picks || !home_) return;
    home = home_;
    last = last_;
    isDeciding_ = true;
  }
  decide(home, window, last);
}

/// Until then nothing that the person does says where they are at work.
void KeyboardWatch::decide(uint32_t from, uint32_t by, HandUse last) {
  const bool taken = isTaken(from, by, last);
  if (taken) restore(from);
  Base::Monitor::Hold hold(monitor_);
  isDeciding_ = false;
  if (!taken && active_ == by) home_ = by;
}

/// Whether the window has the keyboard through an agent, and not as the person wanted it.
bool KeyboardWatch::isTaken(uint32_t from, uint32_t by, HandUse last) {
  const std::optional<Desktop::Window> theirs = services_.windows.window(from), its = services_.windows.window(by);
  if (!theirs || !theirs->onScreen || !its || its->pid <= 0 || isOurs(its->pid) || its->blocks(*theirs)) return false;
  const std::optional<std::string> app = agentsApp(its->pid);
  if (!app || services_.policy.agentHandsOffApps.contains(*app) || hasMovedInto(its->frame)) return false;
  if (last == HandUse::confirms) {
    const std::optional<Desktop::App> program = services_.apps.ofPid(theirs->pid);
    if (theirs->pid == its->pid || (program && program->terminal)) return false;
  }
  logLine(fmt::format("keyboard: a window of {} took it from the person at work; it goes back", *app));
  Base::Monitor::Hold hold(monitor_);
  taken_[*app] = clock_.now();
  return true;
}

/// The application of a process, when an agent may have had a hand in what it shows.
std::optional<std::string> KeyboardWatch::agentsApp(pid_t pid) const {
  const std::optional<Desktop::App> app = services_.apps.ofPid(pid);
  const std::string id = app ? app->id : "pid " + std::to_string(pid);
  const double now = clock_.now();
  auto hadOne = [&](const std::string& each) {
    Base::Monitor::Hold hold(monitor_);
    const auto found = agents_.find(each);
    return now < command_ + afterCommand || (found != agents_.end() && now < found->second + late);
  };
  if (hadOne(id) || System::isInAgentShell(pid)) return id;
  // What a program starts, as for its help.
  const bool isStarted = std::ranges::any_of(System::ancestorsOf(pid), [&](pid_t each) {
    const std::optional<Desktop::App> starter = services_.apps.ofPid(each);
    return starter && hadOne(starter->id);
  });
  return isStarted ? std::optional(id) : std::nullopt;
}

/// Where the keyboard follows the pointer, moving it there is a choice.
bool KeyboardWatch::hasMovedInto(const Desktop::Rectangle& frame) const {
  const std::optional<Desktop::Point> now = services_.input.pointer();
  Base::Monitor::Hold hold(monitor_);
  return now && pointer_ && now != pointer_ && frame.contains(*now);
}

void KeyboardWatch::restore(uint32_t window) {
  const Desktop::Code code = services_.windows.raise(window);
  if (code != Desktop::Code::ok) logLine("keyboard: the person's window did not get it back");
}

}  // namespace plim_host
