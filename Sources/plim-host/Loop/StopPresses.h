#pragma once

#include <memory>

#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Monitor.h"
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

  // For the loop alone.

  /// Stops agents or lets them go on, also at the next start. False when it has yet to hear of a press: what lets them
  /// go on was picked before that.
  bool take(bool stopped);
  /// Whether they stopped a moment ago: a press on this screen was then still meant for "Stop", as the second one of a
  /// double click is.
  bool isFresh() const { return Base::monotonicClock().now() - since_ < 1; }

 private:
  bool any() const { return waiting_.use_count() > 1; }
  void keep(bool stopped);

  PlimCore::SessionCore& core_;
  const std::shared_ptr<const bool> waiting_ = std::make_shared<bool>();  ///< each event has a share
  Base::Monitor order_;  ///< held while agents stop or go on: an older press does not follow a newer one
  double since_ = -1;
  Base::Worker stopping_{"stop"}, saving_{"stop.json"};  ///< who stops agents waits for no disk
};

}  // namespace plim_host
