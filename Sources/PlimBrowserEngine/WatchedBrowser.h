#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimProtocol/Messages/Browser.h"

namespace PlimBrowserEngine {

/// The agent browser as the person sees it: they watch its tabs, and work in one that is theirs. Any thread; what is
/// asked is done in its order, and nobody waits for it.
class WatchedBrowser {
 public:
  /// Both return at once.
  struct Watcher {
    std::function<void(PlimProtocol::BrowserView)> view;
    std::function<void(PlimProtocol::BrowserPointer)> pointer;  ///< what agents do in the tab
  };

  virtual ~WatchedBrowser() = default;
  /// Without one nobody watches. Pictures are of the tab that is the person's turn, else of the one used last.
  virtual void watch(std::optional<Watcher> watcher) = 0;
  /// Done in the tab only while it is the person's turn. `device` is where they did it.
  virtual void hand(PlimProtocol::BrowserHand hand, std::string device) = 0;
  /// Nobody can see that the tab is the person's turn.
  virtual void unseen(const std::string& tab) = 0;
};

}  // namespace PlimBrowserEngine
