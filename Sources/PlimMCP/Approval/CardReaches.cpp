#include "PlimMCP/Approval/CardReaches.h"

namespace PlimMCP {

void CardReaches::set(int64_t card, Reach reach) {
  std::lock_guard hold(lock_);
  seen_[card] = reach;
  if (seen_.size() > kept) seen_.erase(seen_.begin());
}

std::optional<CardReaches::Reach> CardReaches::reach(int64_t card) const {
  std::lock_guard hold(lock_);
  auto found = seen_.find(card);
  return found == seen_.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace PlimMCP
