#include "PlimCore/Admission/ScreenHold.h"

#include <algorithm>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

std::optional<ScreenHold::Busy> ScreenHold::take(const std::string& holder, const std::string& name, double now,
                                                 const CorePolicy& policy) {
  if (std::optional<Busy> other = busy(holder, now, policy)) return other;
  if (hold_ && hold_->holder == holder) {
    hold_->last = now;
  } else {
    hold_ = {holder, name, now, now};
  }
  return std::nullopt;
}

std::optional<ScreenHold::Busy> ScreenHold::busy(const std::string& holder, double now,
                                                 const CorePolicy& policy) const {
  if (!hold_ || hold_->holder == holder) return std::nullopt;
  const double free = std::min(hold_->since + policy.agentScreenLongest, hold_->last + policy.agentScreenIdle);
  return now < free ? std::optional(Busy{hold_->name, free - now}) : std::nullopt;
}

}  // namespace PlimCore
