#pragma once

#include "Base/Threads/Monitor.h"

namespace plim_host {

/// Ends the process when its end hangs, as on a display server that does not answer any more. What agents' shell
/// commands started has been ended by then.
class EndWatch {
 public:
  /// The end may take as long. The login agent kills after 20 seconds.
  explicit EndWatch(double seconds = 15);
  /// The end has begun. Any thread, any number of times.
  void begin() { begun_.settle(true); }

 private:
  Base::Answer<bool> begun_;
  Base::Task watch_;  // made at once: when the end comes, there may be no room for a thread
};

}  // namespace plim_host
