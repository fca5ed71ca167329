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
  hold_ = {agent, now, now, false, hold_ ? hold_->agent.app : std::nullopt};
  return std::nullopt;
}

std::optional<std::string> ScreenHold::takenFrom(const std::string& holder) {
  return hold_ && hold_->agent.holder == holder ? std::exchange(hold_->takenFrom, std::nullopt) : std::nullopt;
}

void ScreenHold::used(const std::string& holder, double now, bool menuOpen) {
  if (!hold_ || hold_->agent.holder != holder) return;
  hold_->last = now;
  hold_->menuOpen = menuOpen;
}

}  // namespace PlimCore
