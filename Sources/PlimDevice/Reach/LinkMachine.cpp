#include "PlimDevice/Reach/LinkMachine.h"

#include <fmt/format.h>

#include <limits>
#include <utility>

#include "PlimCore/Reach/Backoff.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

constexpr double underWay = std::numeric_limits<double>::infinity();

LinkMachine::Effects LinkMachine::handle(Event event, double now) {
  if (event == Event::close) {
    if (std::holds_alternative<Closed>(state_)) return {};
    state_ = Closed{};
    statusShown_ = false;
    return {Effect::hangUp};
  }
  if (auto* state = std::get_if<Reconnecting>(&state_)) return handleReconnecting(*state, event, now);
  const bool isConnected = std::holds_alternative<Connected>(state_);
  if (isConnected && event == Event::background) return leave(Away{});
  const bool dials = (std::holds_alternative<Closed>(state_) && event == Event::open) ||
                     (isConnected && event == Event::lost) ||
                     (std::holds_alternative<Away>(state_) && event == Event::foreground);
  return dials ? redial(now) : Effects();
}

LinkMachine::Effects LinkMachine::redial(double now) {
  if (std::holds_alternative<Closed>(state_)) statusShown_ = false;
  state_ = Reconnecting{now, 0, underWay};
  return {Effect::dial};
}

/// To a state without the reconnecting status.
LinkMachine::Effects LinkMachine::leave(State next) {
  Effects effects;
  if (std::holds_alternative<Away>(next)) effects.push_back(Effect::hangUp);
  if (std::exchange(statusShown_, false)) effects.push_back(Effect::hideStatus);
  state_ = next;
  return effects;
}

void LinkMachine::showWhenLong(const Reconnecting& state, double now, Effects& effects) {
  if (statusShown_ || now - state.since < policy_.statusDelay) return;
  statusShown_ = true;
  effects.push_back(Effect::showReconnecting);
}

LinkMachine::Effects LinkMachine::handleReconnecting(Reconnecting& state, Event event, double now) {
  Effects effects;
  const auto dial = [&] {
    state.nextDial = underWay;
    effects.push_back(Effect::dial);
  };
  switch (event) {
    case Event::background:
      return leave(Away{});
    case Event::connected:
      return leave(Connected{});
    case Event::foreground:
      state.attempt = 0;
      if (state.nextDial < underWay) dial();
      break;
    case Event::tick:
      showWhenLong(state, now, effects);
      if (now >= state.nextDial) dial();
      break;
    case Event::lost:
      state.nextDial = now + Backoff::delay(state.attempt++, policy_.reconnectFirstDelay, policy_.reconnectMaxDelay);
      showWhenLong(state, now, effects);
      break;
    default:
      break;
  }
  return effects;
}

std::optional<std::string> linkLoss(bool heard, double quietFor, const CorePolicy& policy) {
  if (heard && quietFor >= policy.lossAfterSilence) return fmt::format("no word from the Mac for {:.1f} s", quietFor);
  if (!heard && quietFor >= policy.dialTimeout) return "the Mac did not answer";
  return std::nullopt;
}

}  // namespace PlimCore
