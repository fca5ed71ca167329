#pragma once

#include <cstdint>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// Kept tool calls that run again.
struct TrailsPolicy : virtual CorePolicy {
  // Trails.

  // Tools whose calls are recorded.
  Names trailTools = {"click", "set_value", "type", "key", "menu", "open_url", "open_app", "focus_app"};
  Names trailOpeners = {"open_app", "open_url"};  // those of them that open something
  // Their titles change, so they find no target again.
  Names trailUnsteadyRoles = {"AXWindow", "AXWebArea", "RootWebArea"};
  int64_t trailContextDepth = 2;  // levels of enclosing elements recorded with a trail step
  int64_t trailMaxSteps = 20;     // most steps of one trail
  int64_t trailRecentDeeds = 40;  // recent deeds from which a trail is made
  double trailFindWait = 3.0;     // longest wait to find a step's target on replay
  double trailCheckWait = 3.0;    // longest wait for a replayed step's outcome
  double trailReadStep = 0.3;     // time between reads during those waits
  int64_t trailStaleAfter = 3;    // count after which a trail counts as stale

  bool operator==(const TrailsPolicy&) const = default;
};

}  // namespace PlimCore
