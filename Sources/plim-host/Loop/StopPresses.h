#pragma once

#include <memory>

#include "Base/Threads/Mailbox.h"
#include "Base/Time/Clock.h"
#include "plim-host/Loop/Event.h"

namespace PlimCore {
class SessionCore;
}

namespace plim_host {

/// The person's "Stop" for all agents. It takes hold and is kept in stop.json although the host's loop, which tells
/// everybody of it, may stand still. Any thread may call; nothing waits.
class StopPresses {
 public:
  explicit StopPresses(PlimCore::SessionCore& core) : core_(core) {}

  /// Agents stop now. Gives the event by which the loop hears of it; it is to be posted.
  Event press(Event event);
  /// Whether the loop has yet to hear of one: what lets agents go on was picked before it.
  bool any() const { return waiting_.use_count() > 1; }

  /// The next start finds the switch so.
  void keep(bool stopped);

  /// The loop alone tells when agents have stopped, and asks whether that was a moment ago: a press on this screen was
  /// then still meant for "Stop", as the second one of a double click is.
  void tookHold() { since_ = Base::monotonicClock().now(); }
  bool isFresh() const { return Base::monotonicClock().now() - since_ < 1; }

 private:
  PlimCore::SessionCore& core_;
  const std::shared_ptr<const bool> waiting_ = std::make_shared<bool>();  ///< each event has a share
  double since_ = -1;
  Base::Worker worker_{"stop"};
};

}  // namespace plim_host
