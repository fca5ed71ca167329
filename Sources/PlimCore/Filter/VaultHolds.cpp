#include "PlimCore/Filter/VaultHolds.h"

namespace PlimCore {

VaultHolds::VaultHolds(double seconds, const Base::Clock& clock, std::function<bool()> asks)
    : seconds_(seconds), clock_(clock), asks_(std::move(asks)) {}

void VaultHolds::add(const Use& use) {
  if (asks_ && !asks_()) return;
  Base::Monitor::Hold hold(monitor_);
  const double now = clock_.now();
  std::erase_if(until_, [&](const auto& each) { return each.second <= now; });
  until_[keyOf(use)] = now + seconds_;
}

bool VaultHolds::has(const Use& use) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = until_.find(keyOf(use));
  return found != until_.end() && found->second > clock_.now();
}

void VaultHolds::drop() {
  Base::Monitor::Hold hold(monitor_);
  until_.clear();
}

}  // namespace PlimCore
