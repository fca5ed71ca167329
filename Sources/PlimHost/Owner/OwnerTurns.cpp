#include "PlimHost/Owner/OwnerTurns.h"

namespace plim_host {

OwnerTurns::Turn::Turn(OwnerTurns& turns) : turns_(turns) {
  Base::Monitor::Hold hold(turns_.monitor_);
  turns_.waiting_.push_back(this);
  came_ = hold.wait([&]() HOLDING(turns_.monitor_) { return turns_.waiting_.front() == this; });
}

OwnerTurns::Turn::~Turn() {
  Base::Monitor::Hold hold(turns_.monitor_);
  turns_.waiting_.remove(this);
  hold.changed();
}

}  // namespace plim_host
