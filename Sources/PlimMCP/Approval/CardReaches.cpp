#include "PlimMCP/Approval/CardReaches.h"

namespace PlimMCP {

void CardReaches::set(int64_t card, Reach reach) {
  Base::Monitor::Hold hold(monitor_);
  seen_[card] = reach;
  if (seen_.size() > kept) seen_.erase(seen_.begin());
}

std::optional<CardReaches::Reach> CardReaches::reach(int64_t card) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = seen_.find(card);
  return found == seen_.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace PlimMCP
