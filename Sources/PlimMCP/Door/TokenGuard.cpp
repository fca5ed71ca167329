#include "PlimMCP/Door/TokenGuard.h"

#include <algorithm>

#include "Base/Time/Clock.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {

constexpr size_t fittedKept = 500;

void TokenGuard::fitted(const std::string& token) {
  std::string hash = System::sha256(token);
  Base::Monitor::Hold hold(monitor_);
  std::erase(fitted_, hash);
  fitted_.push_front(std::move(hash));
  if (fitted_.size() > fittedKept) fitted_.pop_back();
}

bool TokenGuard::everFitted(const std::string& token) const {
  const std::string hash = System::sha256(token);
  Base::Monitor::Hold hold(monitor_);
  return std::ranges::find(fitted_, hash) != fitted_.end();
}

void TokenGuard::missed() {
  const double now = clock_.now();
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(misses_, [&](double each) { return now - each >= policy_.mcpRemoteMissWindow; });
  misses_.push_back(now);
  if (misses_.size() < static_cast<size_t>(policy_.mcpRemoteMisses)) return;
  lockedUntil_ = now + policy_.mcpRemoteLockout;
  misses_.clear();
}

double TokenGuard::locked() const {
  const double now = clock_.now();
  Base::Monitor::Hold hold(monitor_);
  return std::max(0.0, lockedUntil_ - now);
}

}  // namespace PlimMCP
