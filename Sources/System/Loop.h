#pragma once

#include <functional>
#include <limits>
#include <map>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "System/Waker.h"

namespace System {

/// A thread that waits for sockets, for moments and for what others ask of it, and does one thing at a time. Whatever
/// only it touches needs no lock.
class Loop {
 public:
  using Work = std::function<void()>;
  static constexpr double never = std::numeric_limits<double>::infinity();

  explicit Loop(std::string name) : task_(std::move(name), [this] { run(); }) {}
  /// Drops what was posted and not begun, and waits for what is under way.
  ~Loop() { end(); }
  void end();

  /// Asks for work from any thread; false once the loop has ended.
  bool post(Work work);
  /// The same and waits for its result; missing once the loop has ended. Never from the loop itself.
  template <class Ask>
  auto ask(Ask work) -> std::optional<decltype(work())> {
    auto answer = std::make_shared<Base::Answer<std::optional<decltype(work())>>>();
    // Settles with nothing when the loop drops the work.
    std::shared_ptr<void> dropped(nullptr, [answer](void*) { answer->settle(std::nullopt); });
    post([answer, work = std::move(work), dropped = std::move(dropped)] { answer->settle(work()); });
    return answer->wait(std::stop_token()).value();
  }

  // From the loop itself:

  /// Calls `ready` whenever the descriptor can be read, until it is forgotten.
  void watch(int descriptor, Work ready) { watched_[descriptor] = std::make_shared<Work>(std::move(ready)); }
  void forget(int descriptor) { watched_.erase(descriptor); }
  /// Calls `due` once the monotonic clock shows the moment, in place of what was set before.
  void wakeAt(double moment, Work due);
  /// Calls `rest` each time before it waits.
  void beforeWaits(Work rest) { rest_ = std::move(rest); }

 private:
  void run();
  void wait();
  void doPosted();
  void doDue();

  Waker waker_;
  Base::Monitor monitor_;
  std::vector<Work> posted_ GUARDED_BY(monitor_);
  bool ended_ GUARDED_BY(monitor_) = false;
  std::map<int, std::shared_ptr<Work>> watched_;  // the loop's own, as all below
  double moment_ = never;
  Work due_, rest_;
  Base::Task task_;
};

}  // namespace System
