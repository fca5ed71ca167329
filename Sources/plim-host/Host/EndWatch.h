#pragma once

#include <mutex>

#include "Base/Threads/Task.h"

namespace plim_host {

/// Ends the process when its end hangs, as on a display server that does not answer any more. What agents' shell
/// commands started has been ended by then.
class EndWatch {
 public:
  /// The end may take as long. The login agent kills after 20 seconds.
  explicit EndWatch(double seconds = 15) : seconds_(seconds) {}
  /// The end has begun. Any thread, any number of times.
  void begin();

 private:
  const double seconds_;
  std::once_flag once_;
  Base::Task watch_;
};

}  // namespace plim_host
