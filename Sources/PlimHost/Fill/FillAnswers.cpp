#include "PlimHost/Fill/FillAnswers.h"

#include "PlimCore/Filter/Around.h"
#include "PlimCore/Secrets/SeenSecrets.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimHost/Fill/FillWords.h"
#include "PlimHost/Person/OwnLanguage.h"
#include "System/Keychain/KeychainKeys.h"

namespace plim_host {

using PlimFill::FillReply;

FillReply FillAnswers::answer(const PlimFill::FillAsk& ask, bool inPage) const {
  const std::string what = "autofill: " + FillWords::logged(ask);
  const bool mayBeAgents = inPage && services_.isAgentAtWork();
  services_.log(what + (mayBeAgents ? " asked while an agent works the screen" : " asked"));
  if (ask.needsOwner()) {
    if (std::optional<std::string> why = services_.refusal(ask, mayBeAgents)) {
      services_.log(what + " not answered: the owner did not confirm");
      return {FillReply::Refused{std::move(*why)}};
    }
    if (!services_.gate.isOpen()) services_.gate.open();
  }
  FillReply reply = services_.desk.answer(ask);
  if (auto* offered = std::get_if<FillReply::List>(&reply.value); offered && inPage) cover(offered->list, mayBeAgents);
  auto* refused = std::get_if<FillReply::Refused>(&reply.value);
  if (refused && System::KeychainKeys::own().waits()) {
    refused->why = say(PlimWords::phrase("금고가 잠겨 있어요. Face ID로 연 다음 다시 골라 주세요"), ownLanguage());
  }
  services_.log(what + (refused ? " refused" : " answered"));
  if (std::holds_alternative<FillReply::Registration>(reply.value)) services_.kept();
  return reply;
}

void FillAnswers::cover(PlimFill::FillList& list, bool mayBeAgents) const {
  const std::optional<PlimCore::WebOrigin> page = list.page ? PlimCore::WebOrigin::of(*list.page) : std::nullopt;
  for (std::vector<PlimFill::FillEntry>* entries : {&list.passkeys, &list.fit}) {
    for (PlimFill::FillEntry& each : *entries) {
      // The list may still stand there when an agent comes.
      if (page) services_.seen.putPersonal(each.account, PlimCore::Around::of(PlimCore::SignInPlace::page(*page)));
      each.hidden = each.hidden && mayBeAgents;
      if (each.hidden) each.account.clear();
    }
  }
}

}  // namespace plim_host
