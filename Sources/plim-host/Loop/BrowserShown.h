#pragma once

#include <optional>
#include <set>
#include <string>

#include "PlimProtocol/Messages/Browser.h"

namespace PlimBrowserEngine {
class WatchedBrowser;
}

namespace plim_host {

class BrowserWindows;

/// The agents' browser as the person sees it, on devices and on this desktop.
struct BrowserShown {
  PlimBrowserEngine::WatchedBrowser* browser = nullptr;  ///< missing where there is none
  BrowserWindows* windows = nullptr;                     ///< missing where the host has no windows
  bool watched = false;                                  ///< somebody sees it
  bool here = false;                                     ///< the window to watch it is open on this desktop
  std::optional<PlimProtocol::BrowserView> last = {};    ///< the newest picture while somebody watches
  PlimProtocol::TabTurn turn = {};                       ///< the tab that is the person's
  std::set<std::string> handed = {};                     ///< the tabs that were so once
};

}  // namespace plim_host
