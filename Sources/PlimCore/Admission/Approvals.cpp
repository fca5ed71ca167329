#include "PlimCore/Admission/Approvals.h"

#include <algorithm>
#include <tuple>

#include "PlimCore/Browser/AskChoice.h"
#include "PlimCore/Browser/BrowserSettings.h"
#include "PlimCore/Shell/ShellSettings.h"

namespace PlimCore {

BASE_FIELDS(ApprovalSettings) { field("auto", it.auto_, Base::mayBeMissing); }

bool AutoApprove::takes(CardNeed need, AutoApproval mode, bool faceID) {
  if (faceID || mode == AutoApproval::off) return false;
  return mode == AutoApproval::handsOnly || need == CardNeed::yes;
}

std::optional<AutoAnswer> AutoApprove::block(std::span<const AskChoice> choices) {
  auto goesOn = [](const AskChoice& choice) {
    return choice.answer == PageAnswer::accept || choice.answer == PageAnswer::save ||
           choice.answer == PageAnswer::follow;
  };
  auto found = std::ranges::find_if(choices, goesOn);
  if (found == choices.end()) return std::nullopt;
  return AutoAnswer{CardNeed::yes, static_cast<size_t>(found - choices.begin())};
}

void apply(AgentTrust trust, ShellSettings& shell, ApprovalSettings& approvals, BrowserSettings& browser) {
  if (trust == AgentTrust::custom) return;
  bool trusting = trust == AgentTrust::trusting;
  shell.local = shell.remote = trusting ? ShellMode::all : ShellMode::ask;
  approvals.auto_ = trusting ? AutoApproval::askSecrets : AutoApproval::off;
  browser.remote = trusting;
}

AgentTrust trustOf(const ShellSettings& shell, const ApprovalSettings& approvals, const BrowserSettings& browser) {
  for (AgentTrust trust : {AgentTrust::careful, AgentTrust::trusting}) {
    ShellSettings itsShell = shell;
    ApprovalSettings itsApprovals = approvals;
    BrowserSettings itsBrowser = browser;
    apply(trust, itsShell, itsApprovals, itsBrowser);
    if (std::tie(itsShell, itsApprovals, itsBrowser) == std::tie(shell, approvals, browser)) return trust;
  }
  return AgentTrust::custom;
}

}  // namespace PlimCore
