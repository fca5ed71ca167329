#include "plim-host/Options/VaultJoins.h"

#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "PlimVault/Book/VaultCodes.h"
#include "PlimVault/Shared/E2EStore.h"

namespace plim_host {

using PlimVault::E2EError;
using PlimVault::E2EStore;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::whyOf;

PlimWords::Phrase recover(E2EStore& shared, const std::string& words, const std::string& who) {
  std::optional<PlimVault::RecoveryCode> code;
  try {
    code = PlimVault::RecoveryCode::fromWords(words);
  } catch (const PlimVault::WordCodeError& error) {
    throw OptionRefused(error.why);
  }
  try {
    shared.recover(*code);
  } catch (const std::exception& error) {
    throw OptionRefused(phrase("가져오지 못했어요: %@", whyOf(error)));
  }
  logLine("vault: taken over with the recovery code typed by " + who + ", the other devices are out");
  return phrase(
      "금고를 가져왔어요. 그 금고에 있던 다른 기기는 모두 빠졌어요. 금고 위치에서 plim 금고를 고르면 이 Mac이 그 값을 "
      "써요.");
}

bool isJoinApproved(PlimMCP::PhoneConfirmer& confirmer, const PlimCore::Policy& policy, const PlimVault::JoinAsk& ask) {
  const std::string& name = ask.name;
  try {
    if (PairingStore::devices().empty()) return true;
  } catch (const std::exception& error) {
    logLine("vault: " + name + " not allowed, the paired devices cannot be read: " + error.what());
    return false;
  }
  const auto tap = confirmer.ask(
      {.text = phrase("Mac %@을(를) plim 금고에 더할까요? 더하면 그 Mac도 금고의 값을 모두 읽고 써요.", name),
       .buttons = {phrase("거절"), phrase("더하기")}},
      policy.vaultJoinApproveWait);
  const bool allowed = tap && tap->button == 1;
  if (allowed) Guards::noteMember(ask.key, tap->key);
  logLine("vault: " + name + (allowed ? " allowed" : " not allowed") + " on the phone");
  return allowed;
}

Joiner joinerOf(E2EStore& shared, const std::string& words) {
  try {
    const PlimVault::JoinCode code = PlimVault::JoinCode::fromWords(words);
    return {code, shared.joinAsked(code)};
  } catch (const PlimVault::WordCodeError& error) {
    throw OptionRefused(error.why);
  } catch (const E2EError& error) {
    if (error.kind != E2EError::noSuchJoin) throw OptionRefused(phrase("읽지 못했어요: %@", whyOf(error)));
    throw OptionRefused(
        phrase("이 코드로 기다리는 Mac이 없어요. 단어를 다시 보거나, 10분이 지났으면 새 코드를 받아 주세요."));
  } catch (const std::exception& error) {
    throw OptionRefused(phrase("읽지 못했어요: %@", whyOf(error)));
  }
}

void admit(E2EStore& shared, const Joiner& joiner, const std::string& who,
           const std::function<bool(const PlimVault::JoinAsk&)>& isApproved) {
  const std::string& name = joiner.ask.name;
  if (!isApproved(joiner.ask)) throw OptionRefused(phrase("%@을(를) 더하지 않았어요.", name));
  try {
    shared.add(joiner.ask, joiner.code);
  } catch (const std::exception& error) {
    throw OptionRefused(phrase("더하지 못했어요: %@", whyOf(error)));
  }
  logLine("vault: " + name + " added from the words typed by " + who);
}

}  // namespace plim_host
