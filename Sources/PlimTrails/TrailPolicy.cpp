#include "PlimTrails/TrailPolicy.h"

namespace PlimTrails {

TrailPolicy TrailPolicy::of(const PlimCore::TrailsPolicy& policy) {
  return {.keptTools = policy.trailTools,
          .openers = policy.trailOpeners,
          .unsteadyRoles = policy.trailUnsteadyRoles,
          .contextDepth = policy.trailContextDepth,
          .maxSteps = policy.trailMaxSteps,
          .recentDeeds = policy.trailRecentDeeds,
          .findWait = policy.trailFindWait,
          .checkWait = policy.trailCheckWait,
          .readStep = policy.trailReadStep,
          .staleAfter = policy.trailStaleAfter,
          .aboutMaxChars = policy.recipeAboutMaxChars};
}

}  // namespace PlimTrails
