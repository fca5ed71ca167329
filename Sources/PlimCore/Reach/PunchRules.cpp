#include "PlimCore/Reach/PunchRules.h"

#include <cmath>

#include "PlimCore/Reach/NATPMP.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

std::optional<PunchRules::Refusal> PunchRules::check(const PlimProtocol::UDPEndpoint& seen, int64_t at, bool paired,
                                                     int64_t now, const CorePolicy& policy) {
  if (!paired) return Refusal::notPaired;
  if (std::abs(double(at) - double(now)) > policy.punchSkew) return Refusal::stale;
  if (seen.port == 0 || !NATPMP::isPublic(seen.address)) return Refusal::notPublic;
  return std::nullopt;
}

}  // namespace PlimCore
