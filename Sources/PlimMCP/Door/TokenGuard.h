#pragma once

#include <deque>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"

namespace Base {
class Clock;
}
namespace PlimCore {
struct ToolPolicy;
}

namespace PlimMCP {

/// Makes guessing tokens slow: too many wrong ones within a short time lock the door for all that it does not know. Any
/// thread may use it.
class TokenGuard {
 public:
  /// Both outlive the guard.
  TokenGuard(const PlimCore::ToolPolicy& policy, const Base::Clock& clock) : policy_(policy), clock_(clock) {}

  /// The token was right. From then on it is no guess, also when it has run out or its holder was cut off.
  void fitted(const std::string& token);
  bool everFitted(const std::string& token) const;
  /// Counts a wrong token.
  void missed();
  /// For how many seconds the door stays locked; 0 when it is not.
  double locked() const;

 private:
  const PlimCore::ToolPolicy& policy_;
  const Base::Clock& clock_;
  mutable Base::Monitor monitor_;
  std::vector<double> misses_ GUARDED_BY(monitor_);  // their times
  double lockedUntil_ GUARDED_BY(monitor_) = 0;
  std::deque<std::string> fitted_ GUARDED_BY(monitor_);  // hashes, the newest first
};

}  // namespace PlimMCP
