#pragma once

#include "PlimHost/Actions/HostSink.h"

namespace PlimBrowserEngine {
class AgentBrowser;
}

namespace plim_host {

/// The sink of a host that has an agent browser, whose tabs are then applications like others.
class BrowserSink : public HostSink {
 public:
  BrowserSink(SinkServices services, PlimBrowserEngine::AgentBrowser& browser)
      : HostSink(services), policy_(services.policy), browser_(browser) {}

  void perform(const PlimCore::Action& action) override;
  void perform(const PlimCore::Action& action, const std::string& inApp) override;
  bool showsNothing(const PlimCore::Action& action, const std::optional<std::string>& inApp) override;
  void conceal(const PlimCore::Action& action, const std::optional<std::string>& inApp) override;
  PlimCore::AppWindows windowsOf(const std::string& app) override;
  std::optional<PlimCore::SignInPlace> place(const PlimCore::Action& action,
                                             const std::optional<std::string>& inApp) override;

 private:
  void act(const PlimCore::Action& action, const std::optional<std::string>& app);

  const PlimCore::Policy& policy_;
  PlimBrowserEngine::AgentBrowser& browser_;
};

}  // namespace plim_host
