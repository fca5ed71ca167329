#pragma once

#include <functional>
#include <memory>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"

namespace Desktop {

/// Hears from the login service, and from screen savers that the service knows nothing of, whether the screen is locked
/// and when the machine sleeps.
class LoginWatch {
 public:
  /// Called on a thread of this object.
  struct Calls {
    std::function<void()> locked;
    /// The machine waits with its sleep until the last copy of the argument is gone.
    std::function<void(std::shared_ptr<const void>)> sleeps;
  };

  /// Returns when it knows how things stand.
  explicit LoginWatch(Calls calls);

  bool locked() const;
  /// False when there was no login service, or it has gone away.
  bool connected() const;

 private:
  class Ears;
  void listen();

  const Calls calls_;
  mutable Base::Monitor monitor_;
  bool ready_ GUARDED_BY(monitor_) = false;
  bool locked_ GUARDED_BY(monitor_) = false;
  bool connected_ GUARDED_BY(monitor_) = false;
  Base::Task task_;
};

}  // namespace Desktop
