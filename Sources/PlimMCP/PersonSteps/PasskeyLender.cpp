#include "PlimMCP/PersonSteps/PasskeyLender.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace PlimMCP {

using PlimFill::KeptPasskey;

std::vector<KeptPasskey> lendablePasskeys(const CoreRunner& runner, const Caller& caller,
                                          const PlimCore::SignInPlace& at, const std::string& app,
                                          const std::vector<PlimCore::KeptSecret>& items) {
  if (!runner.passkeys || !PlimCore::PlimBrowser::names(app) || !at.origin()) return {};
  std::vector<KeptPasskey> found = PlimFill::passkeysOf(items);
  std::erase_if(found, [&](const KeptPasskey& each) {
    const PlimCore::VaultItem& item = each.kept.item;
    const bool reached = !caller.roles || caller.roles->lets(caller.subject, item.name, item.collections);
    return !reached || !PlimCore::lets(item.agents, runner.door) || !each.passkey.fits(*at.origin());
  });
  std::ranges::stable_sort(found, {}, &KeptPasskey::name);
  return found;
}

ToolResult lendPasskey(const CoreRunner& runner, const Caller& caller, const KeptPasskey& passkey,
                       const PlimCore::SignInPlace& at, const std::string& app) {
  if (!runner.passkeys) return ToolResult::failure("failed", "this computer cannot lend passkeys");
  const std::string& name = passkey.name();
  try {
    runner.passkeys->lend({name, passkey.passkey.credential, app, at, runner.door, caller.client});
  } catch (const std::exception& error) {
    return ToolResult::failure("failed",
                               fmt::format("the passkey {} could not go into the tab: {}", name, error.what()));
  }
  return {.structured = {
              {"passkey", name},
              {"at", at.text()},
              {"next", fmt::format("the passkey is in this tab for one sign-in: press the page's passkey button "
                                   "(\"Sign in with a passkey\", \"Use a security key\") within {} s, then observe; "
                                   "the browser signs with it, and plim takes it back after",
                                   static_cast<int64_t>(runner.policy.agentApprovalHold))}}};
}

}  // namespace PlimMCP
