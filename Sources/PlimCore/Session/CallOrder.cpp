#include "PlimCore/Session/CallOrder.h"

#include <algorithm>

namespace PlimCore {
namespace {

/// So many seconds the others wait for the first, which may have to look at a slow application before it acts.
constexpr double patience = 2;
/// So far apart come calls that were made at once.
constexpr double apart = 0.1;
/// A client that leaves out more numbers than this does not count its calls.
constexpr double mostAtOnce = 32;
/// Nor does one that left out some so often in a row, as when it counts those for other servers too.
constexpr int mostInVain = 3;
/// An agent that was quiet for so long begins anew.
constexpr double forgotten = 600;

}  // namespace

const Base::Bound<std::optional<double>> CallOrder::number;
const Base::Bound<CallOrder::Place*> CallOrder::Place::current;

void CallOrder::Line::came(double number) {
  if (number >= next && number - next <= mostAtOnce) later.insert(number);
  while (later.erase(next) > 0) next++;
}

void CallOrder::Line::skipTo(double number) {
  if (number <= next) return;
  next = number;
  later.erase(later.begin(), later.lower_bound(next));
  while (later.erase(next) > 0) next++;
}

bool CallOrder::Line::lacksBefore(std::optional<double> number) const {
  return number && next < *number && *number - next <= mostAtOnce;
}

CallOrder::Line& CallOrder::lineOf(const std::string& agent, std::optional<double> number) {
  const double now = clock_.now();
  std::erase_if(lines_,
                [&](const auto& each) { return each.second.places.empty() && each.second.lastCame + forgotten < now; });
  const auto [known, isNew] = lines_.try_emplace(agent);
  Line& line = known->second;
  line.lastCame = now;
  if (isNew) line.next = std::max(number.value_or(0) - 1, 0.0);  // one before it may be on its way
  return line;
}

CallOrder::Place::Place(CallOrder& order, std::string agent, bool acts)
    : order_(order),
      agent_(std::move(agent)),
      number_(number.get() ? *number.get() : std::nullopt),
      came_(order.clock_.now()),
      isIn_(acts) {
  Base::Monitor::Hold hold(order.monitor_);
  Line& line = order.lineOf(agent_, number_);
  if (number_) line.came(*number_);
  if (acts) {
    const auto after =
        std::ranges::find_if(line.places, [&](const Place* each) { return number_ && each->number_ > number_; });
    line.places.insert(after, this);
    if (line.places.front() == this) line.since = came_;
  }
  hold.changed();
}

void CallOrder::Place::follow() {
  if (Place* const* place = current.get()) (*place)->wait();
}

void CallOrder::Place::entered() {
  if (Place* const* place = current.get()) (*place)->leave();
}

void CallOrder::Place::wait() {
  Base::Monitor::Hold hold(order_.monitor_);
  if (!isIn_) return;
  Line& line = order_.lines_[agent_];
  if (line.inVain < mostInVain) hold.wait(order_.clock_, came_ + apart, [&] { return !line.lacksBefore(number_); });
  const bool isLacking = line.lacksBefore(number_);
  line.inVain = isLacking ? line.inVain + 1 : 0;
  if (isLacking) line.skipTo(*number_);
  while (isIn_ && line.places.front() != this && !Base::currentStop().stop_requested()) {
    Place* const first = line.places.front();
    const bool isOver =
        hold.wait(order_.clock_, line.since + patience, [&] { return !isIn_ || line.places.front() != first; });
    if (!isOver && !Base::currentStop().stop_requested()) first->remove(hold);
  }
}

void CallOrder::Place::leave() {
  Base::Monitor::Hold hold(order_.monitor_);
  if (isIn_) remove(hold);
}

void CallOrder::Place::remove(Base::Monitor::Hold& hold) {
  isIn_ = false;
  Line& line = order_.lines_[agent_];
  if (line.places.front() == this) line.since = order_.clock_.now();
  line.places.remove(this);
  hold.changed();
}

}  // namespace PlimCore
