#include "PlimCore/Admission/ScreenHold.h"

#include <algorithm>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

std::optional<ScreenHold::Busy> ScreenHold::take(const std::string& holder, const std::string& name, double now,
                                                 const CorePolicy& policy) {
  if (hold_ && hold_->holder == holder) {
    hold_->last = now;
    return std::nullopt;
  }
  if (hold_) {
    double free = std::min(hold_->since + policy.agentScreenLongest, hold_->last + policy.agentScreenIdle);
    if (now < free) return Busy{hold_->name, free - now};
  }
  hold_ = {holder, name, now, now};
  return std::nullopt;
}

}  // namespace PlimCore
