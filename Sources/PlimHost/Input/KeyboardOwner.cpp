#include "PlimHost/Input/KeyboardOwner.h"

#include <algorithm>
#include <utility>

#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Input/KeyCodes.h"
#include "PlimHost/Windows/HiddenWindows.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {
namespace {

using Desktop::Window;
using PlimCore::Deed;

// In seconds.
constexpr double nextLook = 0.02;
constexpr double change = 0.3;  // that the keyboard may take from one window to the next
constexpr const PlimCore::ActivitySpans& spans = PlimCore::activitySpans;

const PlimCore::Actor* agentNow() {
  const PlimCore::Actor* by = PlimCore::Actor::current.get();
  return by && by->isAgent() ? by : nullptr;
}

/// Without the sign that tells what agents do: it lies over them, and only looks like one.
std::vector<Window> menusOf(Desktop::Windows& windows) {
  std::vector<Window> menus = windows.openMenus();
  std::erase_if(menus, [](const Window& each) { return each.title == HiddenWindows::pillTitle && isHost(each.pid); });
  return menus;
}

std::set<uint32_t> numbersOf(const std::vector<Window>& windows) {
  std::set<uint32_t> numbers;
  for (const Window& each : windows) numbers.insert(each.number);
  return numbers;
}

}  // namespace

const Base::Bound<KeyboardOwner::Aim> KeyboardOwner::aim;

void KeyboardOwner::check() {
  const PlimCore::Actor* agent = agentNow();
  const Aim* meant = aim.get();
  if (!agent && !meant) return;
  const int typed = meant ? meant->course->typed : 0;
  if (Base::currentStop().stop_requested() || (agent && !agent->holds())) throw PlimCore::AgentStopped();
  if (meant) {
    const std::optional<Desktop::App> front = apps_.front();
    if (front && front->id == Desktop::lockScreen && typed == 0) throw PlimCore::ScreenLocked();
    if (!front || front->id != meant->app) {
      const bool isOwn = front && isOurs(front->pid.value_or(0));  // no agent knows it by its number
      throw PlimCore::FocusChanged(meant->app,
                                   isOwn   ? "plim's own window"
                                   : front ? std::optional(front->id)
                                           : std::nullopt,
                                   typed);
    }
  }
  if (!agent) return;
  const std::string who = agent->identity().value_or("");
  if (const std::vector<Window> menus = look(); !menus.empty()) {
    const std::optional<Desktop::App> its = apps_.ofPid(menus.front().pid);
    bool isPersons, isOwn;
    {
      Base::Monitor::Hold hold(monitor_);
      const double touched = std::max({began_, lastPress(), activity_.last({Deed::moves})});
      isPersons = open_ && !open_->agent && activity_.now() < touched + spans.forgotten;
      isOwn = open_ && open_->agent == who && (!meant || !its || its->id == meant->app);
    }
    if (isPersons || (!isOwn && !closeMenus())) {
      throw PlimCore::PersonActive("a menu of " + nameOf(menus.front()) + " is open, which gets all keys and clicks",
                                   typed);
    }
  }
  noteStep(who);
}

std::optional<Desktop::Keyboard> KeyboardOwner::checkKeys() {
  const Aim* meant = aim.get();
  if (!agentNow() && !meant) return std::nullopt;
  // Looked at first: what the keyboard goes to after the check would pass for what was checked.
  Desktop::Keyboard now = input_.keyboard();
  const bool isSettled = now.window || Base::within(change, nextLook, [&] { return (now = input_.keyboard()).window; });
  check();
  if (!meant) return now;
  if (!isSettled) throw PlimCore::FocusChanged(meant->app, std::nullopt, meant->course->typed);
  keepToWindow(*meant, now);
  return now;
}

bool KeyboardOwner::hasStayed() {
  const Aim* meant = aim.get();
  return !meant || input_.keyboard() == meant->course->keys;
}

/// Agents begin only while the person's hands rest, so a press just before the first key has come since, and what is in
/// front may be theirs. Later a key can bring up another window of the same application, and what follows is meant for
/// that; but one that came up while the person did something is theirs.
void KeyboardOwner::keepToWindow(const Aim& meant, const Desktop::Keyboard& now) {
  Aim::Course& course = *meant.course;
  const bool isFirst = course.window == 0;
  if (!isFirst && course.window != now.window) Base::pause(Base::monotonicClock(), spans.unheard);
  {
    Base::Monitor::Hold hold(monitor_);
    if (isFirst && agentNow() && lastPress() > activity_.now() - spans.firstKey) {
      throw PlimCore::PersonActive("has the keyboard now");
    }
    if (!isFirst && course.window != now.window && lastPress() >= course.looked) {
      throw PlimCore::FocusChanged(meant.app, meant.app, course.typed);
    }
  }
  if (!isFirst && course.window != now.window && meant.otherWindow) meant.otherWindow();
  course.window = now.window;
  course.looked = activity_.now();
  course.keys = now;
}

std::vector<Window> KeyboardOwner::ownMenus() {
  const PlimCore::Actor* agent = agentNow();
  if (!agent) return {};
  const std::string who = agent->identity().value_or("");
  std::vector<Window> menus = look();
  {
    Base::Monitor::Hold hold(monitor_);
    if (open_ && open_->agent != who) return {};
  }
  noteStep(who);
  return menus;
}

bool KeyboardOwner::closeMenus() {
  const std::optional<uint16_t> escape = KeyCodes::code("escape");
  // One that is just opening may not hear it, and one too many would close what lies behind.
  constexpr double patience = 1;
  for (int unheard = 0; unheard < 3 && !Base::currentStop().stop_requested();) {
    const size_t open = menusOf(windows_).size();
    if (open == 0) return true;
    for (bool down : {true, false}) input_.key(*escape, down, 0);
    unheard += !Base::within(patience, nextLook, [&] { return menusOf(windows_).size() < open; });
  }
  return false;
}

bool KeyboardOwner::closesNewMenu(pid_t pid, const std::vector<Window>& before) {
  const auto isOpen = [this, pid, known = numbersOf(before)] {
    return std::ranges::any_of(menusOf(windows_),
                               [&](const Window& each) { return each.pid == pid && !known.contains(each.number); });
  };
  if (Base::within(0.5, nextLook, isOpen)) {
    closeMenus();
    return true;
  }
  looking_.start([this, isOpen] {
    if (Base::within(2 * spans.step, 5 * nextLook, isOpen)) closeMenus();
  });
  return false;
}

/// The open menus, having settled whose they are: of whoever pressed something last before they showed.
std::vector<Window> KeyboardOwner::look() {
  std::vector<Window> menus = menusOf(windows_);
  const std::set<uint32_t> numbers = numbersOf(menus);
  Base::Monitor::Hold hold(monitor_);
  if (menus.empty()) {
    open_.reset();
    return menus;
  }
  const bool isKnown =
      open_ && std::ranges::any_of(open_->windows, [&](uint32_t each) { return numbers.contains(each); });
  if (!isKnown) open_ = {{}, step_ && step_->at > lastPress() ? std::optional(step_->agent) : std::nullopt};
  open_->windows = numbers;  // one leads to the next
  return menus;
}

void KeyboardOwner::noteStep(const std::string& agent) {
  {
    Base::Monitor::Hold hold(monitor_);
    step_ = {agent, activity_.now()};
    if (std::exchange(isWatching_, true)) return;
  }
  // A menu comes up a while after the step, and whose it is has to be known before the person's next key.
  looking_.start([this] {
    while (Base::pause(Base::monotonicClock(), 5 * nextLook) && staysWatching()) look();
  });
}

bool KeyboardOwner::staysWatching() {
  Base::Monitor::Hold hold(monitor_);
  return isWatching_ = activity_.now() < step_->at + spans.step;
}

void KeyboardOwner::keepComposed() {
  {
    Base::Monitor::Hold hold(monitor_);
    if (!std::exchange(mayCompose_, false)) return;
  }
  input_.keepComposed();
}

double KeyboardOwner::lastPress() const { return activity_.last({Deed::writes, Deed::confirms, Deed::picks}); }

void KeyboardOwner::personDid(PlimCore::HandUse what) {
  if (what == Deed::moves || what == Deed::picks) return;
  {
    Base::Monitor::Hold hold(monitor_);
    mayCompose_ = true;
    if (!open_ || !open_->agent) return;
    open_->agent.reset();
  }
  looking_.start([this] {
    // The key itself may close it.
    if (Base::pause(Base::monotonicClock(), 2 * nextLook)) closeMenus();
  });
}

void KeyboardOwner::makeWay() {
  if (!isAgentsOpen()) return;
  look();  // it may have closed since
  if (!isAgentsOpen()) return;
  {
    Base::Monitor::Hold hold(monitor_);
    open_->agent.reset();
  }
  closeMenus();
}

bool KeyboardOwner::isAgentsOpen() const {
  Base::Monitor::Hold hold(monitor_);
  return open_ && open_->agent;
}

std::string KeyboardOwner::nameOf(const Window& menu) const {
  const std::optional<Desktop::App> app = apps_.ofPid(menu.pid);
  return app && !app->name.empty() ? app->name : menu.owner.empty() ? "another program" : menu.owner;
}

}  // namespace plim_host
