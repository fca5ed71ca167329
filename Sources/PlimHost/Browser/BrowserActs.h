#pragma once

#include <optional>
#include <string>

namespace PlimBrowserEngine {
class AgentBrowser;
}
namespace PlimCore {
struct Action;
struct Policy;
}  // namespace PlimCore

namespace plim_host {

/// Carries an action out in the agent browser; `app` is the tab that the call named. Throws BrowserUnavailable for what
/// it cannot do, FileRefused, and what the browser throws.
void act(PlimBrowserEngine::AgentBrowser& browser, const PlimCore::Action& action,
         const std::optional<std::string>& app, const PlimCore::Policy& policy);

}  // namespace plim_host
