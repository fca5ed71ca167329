#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <optional>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Admission/Lane.h"

namespace PlimCore {

/// Keeps the work of each lane in the order in which it came, one at a time, while other lanes go on. Whoever wants to
/// work waits for the turn on their own thread.
class Lanes {
 public:
  /// None is the person's own lane.
  using Lane = std::optional<AgentLane>;
  class Turn;

  explicit Lanes(const Base::Clock& clock) : clock_(clock) {}

 private:
  struct Work {
    ActionName action;
    std::optional<double> since;  ///< when its turn came
  };
  using Queue = std::list<Work>;

  const Base::Clock& clock_;
  Base::Monitor monitor_;
  std::map<Lane, Queue> queues_ GUARDED_BY(monitor_);  // the first of each is at work, and none is empty
};

/// The lane belongs to this as long as it lives.
class [[nodiscard]] Lanes::Turn {
 public:
  /// Waits for the turn, for at most `longest` seconds when given. Throws LaneBusy when it did not come in that time or
  /// the call was stopped before.
  Turn(Lanes& lanes, Lane lane, ActionName action, std::optional<double> longest);
  ~Turn();
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

  double waited() const { return began_ - arrived_; }
  double began() const { return began_; }
  /// In how many lanes agents worked when the turn came, this one included.
  int64_t agentsBusy() const { return agentsBusy_; }

 private:
  void leave(Base::Monitor::Hold& hold) HOLDING(lanes_.monitor_);

  Lanes& lanes_;
  const Lane lane_;
  Queue::iterator work_;
  double arrived_ = 0;
  double began_ = 0;
  int64_t agentsBusy_ = 0;
};

}  // namespace PlimCore
