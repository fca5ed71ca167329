#include "PlimMCP/PersonSteps/PersonSteps.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/SignIn/SecondStep.h"
#include "PlimMCP/Browser/BrowserTools.h"
#include "PlimMCP/PersonSteps/Asking.h"

namespace PlimMCP {
namespace {

/// A page for which the vault keeps a login is not handed over before the agent tried that: then it asks for something
/// else, as a security key. What cannot be told here holds nobody up, nor does a login that was refused.
void checkLogins(CoreRunner& runner, const Caller& caller, const std::string& app) {
  if (!runner.vault || !runner.desk) return;
  const auto at = runner.core.place({PlimCore::Action::Type{""}}, app);
  if (!at || runner.signIns.wasTried(app, at->text(), runner.clock.now() - runner.policy.signInWatchFor)) return;
  std::vector<std::string> names;
  try {
    for (const auto& each : Asking::logins(runner, caller, *at, runner.vault->items())) {
      if (!each.kept.item.refused) names.push_back(each.kept.name());
    }
  } catch (const std::exception&) {
    return;
  }
  if (names.empty()) return;
  throw ToolFailure("use_sign_in",
                    fmt::format("the vault keeps a login for {} ({}): call sign_in with app {} and the account field's "
                                "element. The person picks the login, or takes the tab to sign in "
                                "themselves, as hand_over would",
                                at->text(), Base::joined(names, ", "), app));
}

}  // namespace

ToolResult handOver(CoreRunner& runner, const Call& call) {
  if (std::optional<ToolResult> no = browserReadRefused(runner, call.arguments)) return *no;
  const std::string kind = call.arguments.textAt("kind").value_or("");
  const std::string app = call.arguments.textAt("app").value_or("");
  if (app == "plim.test-card") return showTestCard(runner, call);
  if (Base::fromText<PlimCore::SecondStep>(kind)) return handOverSecondStep(runner, call);
  if (kind == "input") return handOverInput(runner, call);
  const bool isTab = PlimCore::PlimBrowser::tab(app).has_value();
  // The agents' browser has no window on the screen; without its tab the agent is told to name that.
  const bool isOnScreen = !isTab && !app.empty() && app != PlimCore::PlimBrowser::bundleID;
  if ((kind == "captcha" || kind == "action") && isOnScreen) return handOverOnScreen(runner, call);
  if (kind == "sign_in" && isTab) checkLogins(runner, call.caller, app);
  return handOverTab(runner, call);
}

}  // namespace PlimMCP
