#include "PlimHost/Fill/FillOwner.h"

#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Fill/FillWords.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"

namespace plim_host {

std::optional<std::string> FillOwner::refusal(const PlimFill::FillAsk& ask, bool mayBeAgents) const {
  const PlimCore::Policy& policy = services_.policy;
  const std::string reason = say(FillWords::reason(ask, mayBeAgents), services_.language);
  const std::optional<PlimMCP::PhoneCard> card = FillWords::card(ask, mayBeAgents);
  if (!card || !VaultFile::passkeyByPhone(policy)) return services_.owner.confirm(reason);

  using Verdict = std::optional<std::string>;
  Base::Answer<Verdict> verdict;
  // The end of this call takes back what still asks.
  const Base::Task here("plim.fill-here", [&] { verdict.settle(services_.owner.confirm(reason)); });
  const Base::Task away("plim.fill-away", [&] {
    if (!Base::pause(services_.clock, policy.macPasskeyPhoneAfter)) return;
    logLine("autofill: " + FillWords::logged(ask) + " asked on the phone too: the owner's window unanswered for " +
            std::to_string(static_cast<int64_t>(policy.macPasskeyPhoneAfter)) + " s");
    const auto tap = services_.phone.ask(*card, policy.agentConfirmTimeout);
    if (!tap) return;
    verdict.settle(tap->button == FillWords::yes ? Verdict()
                                                 : say(PlimWords::phrase("폰에서 거절했어요"), services_.language));
  });
  return verdict.wait().value_or(say(PlimWords::phrase("본인 확인을 하지 못했어요"), services_.language));
}

}  // namespace plim_host
