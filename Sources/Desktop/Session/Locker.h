#pragma once

#include <functional>

#include "Base/Threads/Task.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

/// Whether a program holds the screen as lockers do: a window of it lies over a whole display, and the keyboard is its
/// own. Most lockers tell no service.
bool isHeldByLocker(X11::Connection& x);

/// Hears when a locker takes the screen.
class LockerWatch {
 public:
  /// `locked` is called on a thread of this object.
  explicit LockerWatch(std::function<void()> locked);

 private:
  void watch() const;

  const std::function<void()> locked_;
  const Base::Task task_;
};

}  // namespace Desktop
