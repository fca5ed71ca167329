#include "PlimCore/Reach/RelayLineWatch.h"

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

std::optional<RelayLineWatch::Tell> RelayLineWatch::line(bool in, const std::optional<std::string>& why, double now,
                                                         const CorePolicy& policy) {
  if (in) {
    const bool told = told_;
    *this = {};
    return told ? std::optional<Tell>(Back{}) : std::nullopt;
  }
  outSince_ = outSince_.value_or(now);
  why_ = why;
  return look(now, policy);
}

std::optional<RelayLineWatch::Tell> RelayLineWatch::look(double now, const CorePolicy& policy) {
  const double seconds = now - outSince_.value_or(now);
  if (!isOut() || told_ || seconds < policy.mcpRelayTellAfter) return std::nullopt;
  told_ = true;
  return Out{seconds, why_.value_or("unknown")};
}

}  // namespace PlimCore
