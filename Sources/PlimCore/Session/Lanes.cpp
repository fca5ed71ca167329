#include "PlimCore/Session/Lanes.h"

#include "PlimCore/Session/CallOrder.h"

namespace PlimCore {

Lanes::Turn::Turn(Lanes& lanes, Lane lane, ActionName action, std::optional<double> longest)
    : lanes_(lanes), lane_(std::move(lane)) {
  Base::Monitor::Hold hold(lanes.monitor_);
  arrived_ = lanes.clock_.now();
  Queue& queue = lanes.queues_[lane_];
  work_ = queue.insert(queue.end(), {action, std::nullopt});
  CallOrder::Place::entered();
  auto first = [&] { return work_ == queue.begin(); };
  bool came = longest ? hold.wait(lanes.clock_, arrived_ + *longest, first) : hold.wait(first);
  began_ = lanes.clock_.now();
  if (!came) {
    const Work& ahead = queue.front();
    std::optional<LaneBusy::Running> running;
    if (ahead.since) running = {std::string(Base::textOf(ahead.action)), began_ - *ahead.since};
    leave(hold);
    throw LaneBusy(lane_.value_or(AgentLane::screen()), std::move(running), waited());
  }
  work_->since = began_;
  agentsBusy_ = static_cast<int64_t>(lanes.queues_.size() - lanes.queues_.count(std::nullopt));
}

Lanes::Turn::~Turn() {
  Base::Monitor::Hold hold(lanes_.monitor_);
  leave(hold);
}

void Lanes::Turn::leave(Base::Monitor::Hold& hold) {
  auto queue = lanes_.queues_.find(lane_);
  queue->second.erase(work_);
  if (queue->second.empty()) lanes_.queues_.erase(queue);
  hold.changed();
}

}  // namespace PlimCore
