#pragma once

#include <mutex>
#include <vector>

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

  /// Counts a wrong token.
  void missed();
  /// For how many seconds the door stays locked; 0 when it is not.
  double locked() const;

 private:
  const PlimCore::ToolPolicy& policy_;
  const Base::Clock& clock_;
  mutable std::mutex lock_;     // guards all below
  std::vector<double> misses_;  // their times
  double lockedUntil_ = 0;
};

}  // namespace PlimMCP
