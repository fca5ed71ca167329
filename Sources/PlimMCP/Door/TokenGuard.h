#pragma once

#include <deque>
#include <mutex>
#include <string>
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
  mutable std::mutex lock_;     // guards all below
  std::vector<double> misses_;  // their times
  double lockedUntil_ = 0;
  std::deque<std::string> fitted_;  // hashes, the newest first
};

}  // namespace PlimMCP
