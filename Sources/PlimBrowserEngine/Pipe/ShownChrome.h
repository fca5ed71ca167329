#pragma once

#include <optional>
#include <string>

#include "PlimBrowserEngine/Pipe/Chrome.h"
#include "System/Processes/Child.h"

namespace PlimBrowserEngine {

/// A browser that the person sees, on the profile of the agents' own, which has stepped aside for it. Nobody drives it.
/// It ends with this object, but not with this program: the person may be in the middle of a payment, and closes it
/// then.
class ShownChrome {
 public:
  /// Throws BrowserUnavailable.
  ShownChrome(Chrome& chrome, const std::string& address);
  /// Asks it to quit, and ends one that does not. It stays open when the task is being stopped.
  ~ShownChrome();

  /// Its window, to come within so many seconds.
  std::optional<uint32_t> window(double seconds);
  bool ended() const { return !child_->running(); }

 private:
  Chrome& chrome_;
  std::optional<System::Child> child_;
};

}  // namespace PlimBrowserEngine
