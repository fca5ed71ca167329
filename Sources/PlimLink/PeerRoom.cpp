#include "PlimLink/PeerRoom.h"

#include <algorithm>
#include <utility>

namespace PlimLink {

std::shared_ptr<void> PeerRoom::keep(size_t size) {
  Base::Monitor::Hold hold(monitor_);
  kept_ += size;
  const size_t owed = size - std::min(size, std::exchange(given_, 0));
  begun_ = 0;
  return {nullptr, [self = shared_from_this(), size, owed](void*) { self->settle(size, owed); }};
}

void PeerRoom::began(size_t bytes) {
  {
    Base::Monitor::Hold hold(monitor_);
    begun_ = bytes;
  }
  settle(0, 0);
}

void PeerRoom::trust() {
  {
    Base::Monitor::Hold hold(monitor_);
    trusted_ = true;
  }
  settle(0, 0);
}

void PeerRoom::settle(size_t kept, size_t owed) {
  {
    Base::Monitor::Hold hold(monitor_);
    kept_ -= kept;
    if (trusted_ && kept_ == 0) owed += begun_ - std::exchange(given_, begun_);
  }
  if (owed > 0) connection_->taken(owed);
}

}  // namespace PlimLink
