#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "Base/Threads/Monitor.h"

namespace PlimCore {

/// Hands values to somebody who works on one at a time: of those that come meanwhile only the newest waits. Whoever is
/// given a value works on it and then calls `done`. Any thread.
template <class T>
class Mailbox {
 public:
  struct Counts {
    int64_t put = 0;
    int64_t replaced = 0;  ///< values that waited in vain
    bool operator==(const Counts&) const = default;
  };

  /// The value, to be worked on now; nothing when it has to wait.
  std::optional<T> put(T value) {
    Base::Monitor::Hold hold(monitor_);
    counts_.put++;
    if (!std::exchange(busy_, true)) return value;
    if (waiting_) counts_.replaced++;
    waiting_ = std::move(value);
    return std::nullopt;
  }
  /// The same for a value that is older than any other: nothing, and it is dropped, while another is worked on.
  std::optional<T> putIfIdle(T value) {
    Base::Monitor::Hold hold(monitor_);
    if (std::exchange(busy_, true)) return std::nullopt;
    counts_.put++;
    return value;
  }
  /// The next value to work on, if one waits.
  std::optional<T> done() {
    Base::Monitor::Hold hold(monitor_);
    busy_ = waiting_.has_value();
    return std::exchange(waiting_, std::nullopt);
  }
  void dropWaiting() {
    Base::Monitor::Hold hold(monitor_);
    waiting_.reset();
  }
  /// Since they were last taken.
  Counts takeCounts() {
    Base::Monitor::Hold hold(monitor_);
    return std::exchange(counts_, {});
  }

 private:
  Base::Monitor monitor_;
  std::optional<T> waiting_ GUARDED_BY(monitor_);
  bool busy_ GUARDED_BY(monitor_) = false;
  Counts counts_ GUARDED_BY(monitor_);
};

}  // namespace PlimCore
