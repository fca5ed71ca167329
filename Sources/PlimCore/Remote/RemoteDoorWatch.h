#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// The door for agents from elsewhere, as the person's devices show it. Times are seconds on one monotonic clock.
struct RemoteDoorWatch {
  bool open = false;    ///< this run has one
  int64_t signIns = 0;  ///< as last counted
  std::optional<double> lastCall = {};
  std::optional<std::string> client = {};  ///< the last one that gave a name

  void called(const std::optional<std::string>& by, double at) {
    lastCall = at;
    if (by) client = by;
  }
  bool active(double at, const CorePolicy& policy) const {
    return open && lastCall && at - *lastCall < policy.mcpRemoteActiveFor;
  }
  bool operator==(const RemoteDoorWatch&) const = default;
};

}  // namespace PlimCore
