#pragma once

#include "PlimHost/Observer/HostObserver.h"

namespace PlimBrowserEngine {
class AgentBrowser;
}
namespace PlimCore {
class SecretFilter;
}

namespace plim_host {

class ChromeDesk;

/// The observer of a host that has an agent browser, whose tabs are then applications like others.
class BrowserObserver : public HostObserver {
 public:
  /// All of it outlives the observer.
  struct Browsers {
    PlimBrowserEngine::AgentBrowser& own;
    ChromeDesk* persons = nullptr;  ///< missing where the person's browser has no extension of ours
    const PlimCore::SecretFilter& filter;
  };

  BrowserObserver(Services services, Browsers browsers) : HostObserver(services), browsers_(browsers) {}

  PlimCore::AXSnapshot outline(const OutlineWish& wish) override;
  void checkDoable(const PlimCore::Action& action, const App& app) override;
  std::vector<std::string> news(const std::string& app) override;
  void forget(const std::string& snapshot) override;
  std::optional<PlimCore::AXFocus> settledFocus(const App& expect, const std::optional<Seen>& last) override;
  std::optional<PlimCore::FocusedInput> focusedInput(const std::string& app) override;
  std::optional<bool> isEmptyText(const std::string& app) override;
  bool hasBrowser() const override { return true; }
  PlimMCP::Capture browserShot(const std::string& app) override;
  std::vector<PlimCore::BrowserTabInfo> browserTabs(const std::optional<std::string>& close) override;
  std::optional<std::string> chromeTab(const ChromeWish& wish) override;
  std::optional<std::string> browserHandOver(PlimCore::BlockKind kind, const std::string& tab,
                                             const std::string& detail) override;
  void givePages(std::optional<std::string> clipboard) override;
  std::optional<std::string> tabWaitingForFile() override;
  std::optional<PlimCore::AXNode> inPage(const std::string& element, const App& app) override;
  bool focusLonePassword(const std::string& app) override;
  PlimCore::AccountShown accountShown(const std::string& app, const std::string& account) override;
  std::optional<PlimCore::SignInLook> signInLook(const std::string& app) override;

 private:
  const Browsers browsers_;
};

}  // namespace plim_host
