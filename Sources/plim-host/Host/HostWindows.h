#pragma once

#include <memory>

#include "Base/Files/Files.h"

namespace plim_host {

class ReviewAlerts;

/// The host's own windows. They make up a library that is loaded when the first of them is wanted, so that a host
/// without windows neither waits for it nor holds it in memory. They only show and report: the rules stay in the host.
class HostWindows {
 public:
  /// On the program's main thread, once; there has to be a display. `folder` is the program's. Throws
  /// std::runtime_error when the library cannot be loaded.
  static std::unique_ptr<HostWindows> open(const Base::Path& folder);
  virtual ~HostWindows() = default;

  /// Serves the windows until `end`; on the main thread too.
  virtual void run() = 0;
  /// From any thread.
  virtual void end() = 0;

  virtual ReviewAlerts& reviewAlerts() = 0;
};

}  // namespace plim_host
