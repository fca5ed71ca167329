#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <stop_token>
#include <string_view>

#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Monitor.h"
#include "PlimProtocol/Messages/Input.h"

namespace plim_host {

/// All that devices do on the desktop, one thing after the other in the order in which it came. The desktop may take it
/// more slowly: of moves that wait behind each other the newest counts, and scrolls are added up. Nothing else is lost,
/// but what the call that put it in is stopped before: that is left, and what has begun is stopped.
class DeviceInputs {
 public:
  using Move = PlimProtocol::PointerEvent;
  using Scroll = PlimProtocol::ScrollEvent;

  /// What carries out moves and scrolls; called one at a time, from a thread of its own.
  struct Hands {
    std::function<void(const Move&)> move;
    std::function<void(const Scroll&)> scroll;
  };
  explicit DeviceInputs(Hands hands) : hands_(std::move(hands)) {}

  // They return at once. What the work throws goes to the log, under the name.
  void put(const Move& move);
  void put(const Scroll& scroll);
  void put(std::string_view name, std::function<void()> work);
  /// Only what is put in from now on counts.
  void dropWaiting();

 private:
  struct Input {
    std::string_view name;
    std::function<void()> work = {};
    std::optional<Move> move = {};
    std::optional<Scroll> scroll = {};
    std::stop_token stop = Base::currentStop();
  };

  void add(Input input);
  void carryOutNext();

  const Hands hands_;
  Base::Monitor monitor_;
  std::deque<Input> waiting_ GUARDED_BY(monitor_);
  Base::Worker worker_{"plim.hands"};
};

}  // namespace plim_host
