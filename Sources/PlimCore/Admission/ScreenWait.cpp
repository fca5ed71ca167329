#include "PlimCore/Admission/ScreenWait.h"

#include <algorithm>

#include "PlimCore/Settings/CorePolicy.h"
#include "PlimCore/Shared/Errors.h"

namespace PlimCore {

std::optional<ScreenWait> ScreenWait::of(const Admission& admission, const Action& action, double now,
                                         const CorePolicy& policy) {
  if (admission.as<Admission::ScreenBusy>()) return ScreenWait{Kind::otherAgent, policy.agentWaitStep};
  auto* paused = admission.as<Admission::PausedForHuman>();
  if (!paused || !outlasts(action)) return std::nullopt;
  return ScreenWait{Kind::person, std::max(paused->until - now, policy.agentWaitStep)};
}

std::optional<ScreenWait> ScreenWait::of(const std::exception& error, const Action& action, const CorePolicy& policy) {
  if (!dynamic_cast<const PersonActive*>(&error) || !nothingWasSent(error) || !outlasts(action)) return std::nullopt;
  return ScreenWait{Kind::person, std::max(policy.agentWaitStep, policy.humanGrace)};
}

bool ScreenWait::outlasts(const Action& action) { return !action.as<Action::Shell>() && !action.aimsAtPoint(); }

double ScreenWait::most(Kind kind, const CorePolicy& policy) {
  return kind == Kind::person ? policy.agentHumanCallWait : policy.agentScreenCallWait;
}

ScreenWait::Budget::Budget(const CorePolicy& policy) {
  for (Kind kind : {Kind::otherAgent, Kind::person}) left_[kind] = most(kind, policy);
}

bool ScreenWait::Budget::take(const ScreenWait& wait, double callLeft) {
  double& left = left_[wait.kind];
  if (wait.seconds <= 0 || wait.seconds > left || wait.seconds > callLeft) return false;
  left -= wait.seconds;
  return true;
}

}  // namespace PlimCore
