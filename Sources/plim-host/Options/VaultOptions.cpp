#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/History/LogWords.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/KeyringSafe.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "System/Keychain/KeychainKeys.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimCore::VaultUse;
using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::vault;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr const char *opensVault = "open", *neverLocks = "off";

/// Which of some texts holds: agents have to ask for each use, they need not for some items, or for none.
const char* byAsking(const Host& host, const char* each, const char* some, const char* none) {
  if (ApprovalsFile::load().auto_ != PlimCore::AutoApproval::off) return none;
  const std::vector<PlimCore::KeptSecret>* items = host.vaultShown.snapshot->names.read();
  const bool holds = items && std::ranges::any_of(*items, [](const auto& kept) { return kept.item.hold; });
  return holds ? some : each;
}

std::vector<HostOption> lockRows(const Host& host, Lang lang) {
  const bool isOn = host.vault.gate->isOn(), isOpen = host.vault.gate->isOpen();
  const RowPlace place{"vaultLock", vault, "금고 잠금"};
  HostOption row = place.row(lang, say(PlimWords::phraseOf(!isOn ? "꺼짐" : isOpen ? "열림" : "잠김"), lang));
  if (System::KeychainKeys::own().waits()) {
    row = place.row(lang, say(phrase("로그인 암호를 넣을 때까지 에이전트는 아무것도 보지 못해요"), lang));
    row.action =
        RowChoice{opensVault, "열기", "데스크톱의 키링이 금고의 열쇠를 내주지 않아서, 로그인 암호로 열어요"}.in(lang);
    row.action->owner = true;
    row.waits = true;
  } else if (!isOn) {
    row.change = HostOption::Change::elsewhere;
    row.how = say(phrase("자동 잠금에서 켜요"), lang);
  } else if (isOpen) {
    row.action = RowChoice{"lock", "지금 잠그기",
                           "잠기면 에이전트도 사람도 금고 값을 쓰기 전에 Face ID나 Touch ID로 다시 열어요"}
                     .in(lang);
  } else {
    const char* how = byAsking(
        host, "Face ID나 Touch ID로 열어요. 열려 있어도 값을 쓸 때마다 물어요",
        "로그인 암호나 폰의 Face ID로 열어요. 열려 있으면 ‘다시 묻지 않기’를 켠 항목은 묻지 않고 쓰기도 해요",
        "로그인 암호나 폰의 Face ID로 열어요. 열려 있으면 에이전트는 묻지 않고 값을 써요 (승인 카드 자동 승인)");
    row.action = RowChoice{opensVault, "열기", how}.in(lang);
    row.action->owner = true;
  }
  return {row};
}

HostOptionEntry lockEntry() {
  auto pick = [](Host& host, const ChangeOption& change, const std::string& who) {
    if (System::KeychainKeys::own().waits()) {  // a device has no password to give
      host.work.start(askForKeyring);
      throw OptionRefused(phrase(
          "이제 데스크톱이 키링의 암호를 물으면, 거기에 로그인 암호를 넣어 주세요. 묻지 않으면 키링에 금고의 열쇠가 "
          "없어요. 그때는 그 데스크톱의 터미널에서 ~/.local/bin/plim-host vault open을 실행하거나, 이 컴퓨터에서 "
          "금고를 열어 주세요"));
    }
    logLine("vault: " + change.value + " by " + who);
    if (change.value == opensVault) {
      host.vault.gate->open();
    } else {
      host.vault.gate->close();
    }
  };
  return {.id = "vaultLock", .rows = lockRows, .pick = pick};
}

std::vector<HostOption> idleRows(const Host& host, Lang lang) {
  constexpr int64_t minute = 60, hour = 3600;
  std::vector<RowChoice> choices;
  for (int64_t idle : host.policy.vaultLockIdleChoices) {
    choices.push_back(
        {std::to_string(idle), idle >= hour ? phrase("%@시간", idle / hour) : phrase("%@분", idle / minute)});
  }
  choices.push_back({neverLocks, "끄기",
                     byAsking(host, "금고가 잠기지 않아요. 값을 쓸 때마다 묻는 것은 그대로예요",
                              "금고가 잠기지 않아요. ‘다시 묻지 않기’를 켠 항목은 묻지 않고 쓰기도 해요",
                              "금고가 잠기지 않아요. 에이전트는 묻지 않고 값을 써요 (승인 카드 자동 승인)")});
  const auto idle = static_cast<int64_t>(VaultFile::lock(host.policy).idle);
  return {RowPlace{"vaultLockIdle", vault, "자동 잠금"}.row(
      lang, host.vault.gate->isOn() ? std::to_string(idle) : neverLocks, choices)};
}

HostOptionEntry idleEntry() {
  auto pick = [](Host& host, const ChangeOption& change, const std::string& who) {
    const PlimCore::VaultGate& gate = *host.vault.gate;
    const bool on = change.value != neverLocks;
    // Without a lock the vault is open, and opening it takes the owner.
    if (!on && gate.isOn() && !gate.isOpen()) {
      throw OptionRefused(phrase("금고가 잠겨 있어요. Face ID로 연 다음 다시 골라 주세요"));
    }
    VaultFile::write("lock", change.value);
    const std::optional<int64_t> idle = Base::wholeNumber(change.value);
    host.vault.gate->set(on, idle ? static_cast<double>(*idle) : host.policy.vaultLockIdle);
    logLine("vault: lock " + (on ? "after " + change.value + " s unused" : std::string(neverLocks)) + " by " + who);
  };
  return {.id = "vaultLockIdle", .rows = idleRows, .pick = pick};
}

PlimWords::Phrase titleOf(const VaultUse& use) {
  if (use.part == VaultUse::Part::account) return phrase("%@ 아이디", use.name);
  if (use.part == VaultUse::Part::code) return phrase("%@ 2FA 코드", use.name);
  return phrase("%@", use.name);
}

const char* outcomeOf(const VaultUse& use) {
  using Outcome = VaultUse::Outcome;
  if (use.outcome == Outcome::used) return "썼어요";
  if (use.outcome == Outcome::locked) return "잠겨 있어 막았어요";
  return use.outcome == Outcome::refused ? "다른 곳이라 막았어요" : "거절했어요";
}

std::vector<HostOption> useRows(const Host& host, Lang lang) {
  constexpr const char* section = "최근 사용";
  std::vector<VaultUse> uses = host.vault.uses->all();
  uses.resize(std::min(uses.size(), static_cast<size_t>(host.policy.vaultUsesShown)));
  std::vector<HostOption> rows;
  for (const VaultUse& use : uses) {
    std::vector<std::string> parts = {LogWords::time(use.at), LogWords::who(use.door, use.client, lang)};
    if (use.place) parts.push_back(*use.place);
    parts.push_back(say(PlimWords::phraseOf(outcomeOf(use)), lang));
    const RowPlace place{"vaultUses." + std::to_string(rows.size()), vault, titleOf(use), section};
    rows.push_back(place.row(lang, Base::joined(parts, " · ")));
  }
  if (rows.empty()) {
    const auto none = phrase("에이전트나 사람이 금고 값을 쓰면 여기에 남아요. 값은 남기지 않아요");
    rows.push_back(RowPlace{"vaultUses", vault, "아직 없어요", section}.row(lang, say(none, lang)));
  }
  for (HostOption& row : rows) row.change = HostOption::Change::elsewhere;
  return rows;
}

}  // namespace

HostOptionEntries vaultLockOptions() { return {lockEntry(), idleEntry()}; }

HostOptionEntries vaultUseOptions() { return {{.id = "vaultUses", .rows = useRows, .many = true}}; }

}  // namespace plim_host
