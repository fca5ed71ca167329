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

  /// Returns when it knows how things stand, or a little later where the services do not answer.
  explicit LoginWatch(Calls calls);

  /// As far as it has heard. While there is no login service, it looks for one again when asked, at most once a second.
  bool locked();

 private:
  class Ears;
  void listen();
  void note(const Ears& ears, bool haveLooked);

  const Calls calls_;
  Base::Monitor monitor_;
  bool ready_ GUARDED_BY(monitor_) = false;
  bool locked_ GUARDED_BY(monitor_) = false;
  bool connected_ GUARDED_BY(monitor_) = false;
  bool isAsked_ GUARDED_BY(monitor_) = false;  ///< since it last looked for the service
  double looked_ GUARDED_BY(monitor_) = 0;     ///< when it did so
  std::function<void()> wake_ GUARDED_BY(monitor_) = [] {};
  Base::Task task_;
};

}  // namespace Desktop
