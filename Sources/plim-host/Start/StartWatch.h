#pragma once

#include "Base/Threads/Task.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Ends the process when the host does not open its doors in time, so that its service starts it again.
class StartWatch {
 public:
  explicit StartWatch(const PlimCore::Policy& policy);
  /// The doors are open.
  void ready() { watch_.stop(); }

 private:
  Base::Task watch_;
};

}  // namespace plim_host
