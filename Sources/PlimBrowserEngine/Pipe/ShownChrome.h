#pragma once

#include <optional>
#include <string>

#include "PlimBrowserEngine/Pipe/Chrome.h"
#include "System/Processes/CommandTree.h"

namespace PlimBrowserEngine {

/// A browser that the person sees, on the profile of the agents' own, which has stepped aside for it. Nobody drives it,
/// and it ends with this object or this program.
class ShownChrome {
 public:
  /// Throws BrowserUnavailable.
  ShownChrome(Chrome& chrome, const std::string& address);
  /// Asks it to quit, and ends one that does not.
  ~ShownChrome();

  /// Its window, to come within so many seconds.
  std::optional<uint32_t> window(double seconds);
  bool ended() const { return tree_->exit().has_value(); }

 private:
  Chrome& chrome_;
  std::optional<System::CommandTree> tree_;
};

}  // namespace PlimBrowserEngine
