#pragma once

#include <functional>

#include "Base/Threads/Task.h"

namespace System {

/// The signals by which a process is asked to end: SIGINT, SIGTERM, and SIGHUP when its terminal closes. While this
/// lives they only call back, each time, on a thread of its own. It must be made before any other thread: threads
/// inherit what is blocked.
class EndSignals {
 public:
  explicit EndSignals(std::function<void()> asked);

 private:
  Base::Task wait_;
};

}  // namespace System
