#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "Base/Threads/Monitor.h"

namespace PlimCore {

/// The numbers in the ids of snapshots, screenshots, kept commands and tabs. They only grow, from one run of the host
/// to the next too, so that an id from before a restart is told from a new one.
class IDRun {
 public:
  /// Told the first number that is not reserved yet; the next run begins there.
  using Reserve = std::function<void(int64_t)>;

  /// The source of the running program.
  static IDRun& shared();

  /// Begins the run at `first`. `reserve` is called at once, and again whenever a block of numbers is used up, on the
  /// thread that took the last of them.
  void start(int64_t first, int64_t block, Reserve reserve);
  int64_t next();

  /// What an agent reads about an id that stands for nothing: whether it is from before the restart, then `retry`.
  std::string gone(std::string_view id, std::string_view kind, std::string_view retry) const;

 private:
  mutable Base::Monitor monitor_;
  int64_t first_ GUARDED_BY(monitor_) = 1;
  int64_t next_ GUARDED_BY(monitor_) = 1;
  int64_t reservedEnd_ GUARDED_BY(monitor_) = 0;
  int64_t block_ GUARDED_BY(monitor_) = 0;
  Reserve reserve_ GUARDED_BY(monitor_);
};

}  // namespace PlimCore
