#include "PlimHost/Fill/HostPasskeys.h"

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimFill/Passkeys/PasskeyHome.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"

namespace plim_host {
namespace {

using PlimWords::phrase;

constexpr int64_t save = 1;

}  // namespace

void HostPasskeys::lend(const Loan& loan) {
  const std::optional<std::string> tab = PlimCore::PlimBrowser::tab(loan.app);
  if (!tab)
    throw PlimCore::AgentError(loan.app + " is not a plim browser tab; plim lends passkeys to its own browser only");
  const PlimCore::PasskeyKey kept = services_.source.passkey(
      loan.name, loan.credential.bytes, PlimCore::SecretUse::agent(loan.at, loan.door, loan.client, false));
  services_.lend(kept.passkey, keys_.pkcs8(kept.key), *tab);
}

bool HostPasskeys::isWanted(const PlimCore::Passkey& passkey, const std::optional<PlimWords::Phrase>& failure) const {
  std::optional<std::string> home;
  try {
    home = PlimFill::PasskeyHome::home(services_.vault, passkey.site, passkey.user);
  } catch (const std::exception&) {
    // It may still be kept as a login of its own.
  }
  PlimMCP::PhoneCard card{
      .text =
          home
              ? phrase("에이전트의 plim 브라우저에서 %@가 %@의 패스키를 만들었어요. plim 금고의 %@ 로그인에 넣을까요?",
                       passkey.site, passkey.user, *home)
              : phrase(
                    "에이전트의 plim 브라우저에서 %@가 %@의 패스키를 만들었어요. plim 금고에 새 로그인으로 저장할까요?",
                    passkey.site, passkey.user),
      .buttons = {phrase("거절"), phrase("저장")}};
  if (failure) card.note = phrase("저장하지 못했어요: %@. 거절하면 이 패스키로는 다시 로그인할 수 없어요.", *failure);
  const auto tap = services_.confirmer.ask(std::move(card), services_.policy.agentConfirmTimeout);
  return tap && tap->button == save;
}

bool HostPasskeys::keep(const PlimCore::Passkey& passkey, const std::string& pkcs8) const {
  std::optional<PlimWords::Phrase> failure;
  while (isWanted(passkey, failure)) {
    try {
      const std::string name = PlimFill::PasskeyHome::keep(services_.vault, passkey, keys_.raw(pkcs8));
      logLine("passkey: " + passkey.site + " kept as " + name);
      return true;
    } catch (const std::exception& error) {
      failure = PlimWords::whyOf(error);
      logLine("passkey: " + passkey.site + " was not kept: " + error.what());
    }
  }
  return false;
}

}  // namespace plim_host
