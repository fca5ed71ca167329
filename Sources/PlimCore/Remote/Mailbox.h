#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <utility>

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
    std::lock_guard hold(lock_);
    counts_.put++;
    if (!std::exchange(busy_, true)) return value;
    if (waiting_) counts_.replaced++;
    waiting_ = std::move(value);
    return std::nullopt;
  }
  /// The next value to work on, if one waits.
  std::optional<T> done() {
    std::lock_guard hold(lock_);
    busy_ = waiting_.has_value();
    return std::exchange(waiting_, std::nullopt);
  }
  void dropWaiting() {
    std::lock_guard hold(lock_);
    waiting_.reset();
  }
  /// Since they were last taken.
  Counts takeCounts() {
    std::lock_guard hold(lock_);
    return std::exchange(counts_, {});
  }

 private:
  std::mutex lock_;
  std::optional<T> waiting_;  // guarded by lock_, as all below
  bool busy_ = false;
  Counts counts_;
};

}  // namespace PlimCore
