#include "PlimCore/Admission/ScreenHold.h"

#include <algorithm>
#include <utility>

#include "PlimCore/Settings/Policy.h"

namespace PlimCore {

namespace {

// Between agents in different applications, in seconds.
constexpr double rest = 0.5;         // after an action, for the next one that belongs to it
constexpr double menuRest = 3.0;     // the same while a menu is open, which would close
constexpr double longestTurn = 5.0;  // of one that never rests

// What is kept of the applications in which agents work.
constexpr size_t mostApps = 50, longestName = 200;

}  // namespace

std::optional<ScreenHold::Busy> ScreenHold::take(const Agent& agent, double now, const Policy& policy) {
  if (hold_ && hold_->agent.holder == agent.holder) {
    hold_->last = now;
    if (agent.app) hold_->agent.app = agent.app;
    return std::nullopt;
  }
  if (hold_) {
    double turn = policy.agentScreenLongest, idle = policy.agentScreenIdle;
    if (agent.app && hold_->agent.app && agent.app != hold_->agent.app) {
      turn = longestTurn;
      idle = hold_->menuOpen ? menuRest : rest;
    }
    const double free = std::min(hold_->since + turn, hold_->last + idle);
    if (now < free) return Busy{hold_->agent.name, free - now};
  }
  hold_ = {agent, now, now, false, hold_.has_value()};
  return std::nullopt;
}

std::set<std::string> ScreenHold::takenFrom(const std::string& holder) {
  const bool isNew = hold_ && hold_->agent.holder == holder && std::exchange(hold_->isNew, false);
  return isNew ? apps_ : std::set<std::string>();
}

void ScreenHold::used(const std::string& holder, double now, bool menuOpen) {
  if (!hold_ || hold_->agent.holder != holder) return;
  hold_->last = now;
  hold_->menuOpen = menuOpen;
  const std::optional<std::string>& app = hold_->agent.app;
  if (!app || app->size() > longestName) return;  // an agent can write anything
  if (apps_.size() == mostApps) apps_.clear();
  apps_.insert(*app);
}

}  // namespace PlimCore
