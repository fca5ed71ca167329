#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "PlimCore/Settings/TrailsPolicy.h"

namespace PlimTrails {

/// The limits of trails. A run keeps those that it began with.
struct TrailPolicy {
  using Names = PlimCore::TrailsPolicy::Names;

  Names keptTools;      ///< tools whose calls may become steps
  Names openers;        ///< those of them that open something themselves
  Names unsteadyRoles;  ///< never used to find an element by
  int64_t contextDepth = 0;
  int64_t maxSteps = 0;
  int64_t recentDeeds = 0;  ///< actions that a recorder remembers
  double findWait = 0;      ///< seconds, as all below
  double checkWait = 0;
  double readStep = 0;  ///< between two looks at the screen
  int64_t staleAfter = 0;
  int64_t aboutMaxChars = 0;

  static TrailPolicy of(const PlimCore::TrailsPolicy& policy);
  bool operator==(const TrailPolicy&) const = default;
};

}  // namespace PlimTrails
