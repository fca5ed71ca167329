#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimBrowserEngine/Stops/BrowserPerson.h"
#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// Hands a tab to the person in a window of this desktop: a browser that nobody drives, with the sign-ins of the
/// agents', which is away until then and opens its tabs again afterwards.
class DesktopTurn {
 public:
  /// All of it outlives the turn.
  struct Services {
    Chrome& chrome;
    Tabs& tabs;
    const BrowserPerson& person;
    const PlimCore::BrowserPolicy& policy;
    std::function<void(const std::string&)> log;
  };

  explicit DesktopTurn(Services services) : services_(std::move(services)) {}

  /// Whether there is a screen for it.
  bool possible() const { return services_.chrome.services().host.screen().has_value(); }

  struct End {
    std::optional<PlimCore::AskChoice> choice;  ///< missing when nobody answered in time
    bool closed = false;                        ///< the person quit the browser instead
    std::string address;                        ///< at which the tab is open again
  };
  /// Waits until it is over. Throws BrowserUnavailable.
  End run(const PlimCore::Block& block, const std::string& tab);

 private:
  End ask(const PlimCore::Block& block, const std::string& address);
  void openAgain(const std::vector<Tab>& tabs);

  const Services services_;
};

}  // namespace PlimBrowserEngine
