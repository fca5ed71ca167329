#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimVault/Shared/E2EStore.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

/// Where the vault lies, and the way on when that place cannot be read.
namespace plim_host {
namespace {

using PlimCore::SwitchStore;
using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::vault;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::whyOf;
using VaultFile::here, VaultFile::shared;
using Work = std::function<void()>;

struct PlaceChoice {
  const char *id, *place, *title, *detail;  ///< a slot in the detail is for the service
};
constexpr PlaceChoice placeChoices[] = {
    {here, here, "이 Mac", "이 Mac의 로그인 키체인에만 있어요"},
    {shared, shared, "plim 금고",
     "봉인한 상자로만 %@에 있어요. 열쇠는 금고에 넣은 기기에만 있고, 모두 잃으면 복구 코드로 되찾아요"},
    {VaultFile::input, VaultFile::input, "독립 입력 금고",
     "`plim-host vault-input initialize`로 등록한 별도 키체인이에요. 빈 채로 옮겨요(지금 금고의 값을 복사하지 않아요). "
     "고른 뒤 호스트를 다시 시작해야 에이전트의 비밀 입력 요청을 받아요"},
    {"vault-input+copy", VaultFile::input, "독립 입력 금고 + 지금 값 복사",
     "지금 금고의 값을 그 키체인에 복사해 넣어요. 복사본은 그 키체인의 보호만큼만 지켜져요. 지우려면 `plim-host "
     "vault-input remove-copies`"}};

/// Whether the vault can lie there on this machine.
bool isOffered(const Host& host, const std::string& place) {
  const SwitchStore& store = *host.vault.store;
  if (store.current().id == place) return true;
  if (place == shared && !Base::isSetUp(host.policy.serviceURL)) return false;
  return std::ranges::find(store.places(), place, &SwitchStore::Place::id) != store.places().end();
}

std::vector<HostOption> placeRows(const Host& host, Lang lang) {
  const SwitchStore& store = *host.vault.store;
  std::vector<RowChoice> choices;
  for (const PlaceChoice& each : placeChoices) {
    if (!isOffered(host, each.place)) continue;
    choices.push_back({each.id, each.title, PlimWords::Phrase{each.detail, {host.policy.serviceDomain}}});
  }
  std::vector<HostOption> rows = {RowPlace{"vaultPlace", vault, "금고 위치"}.row(lang, store.current().id, choices)};
  if (!isOffered(host, shared)) {
    rows.push_back(RowPlace{"vaultPlace.plim", vault, "plim 금고"}.row(lang, say(noService(), lang)));
    rows.back().change = HostOption::Change::elsewhere;
  }
  return rows;
}

/// What the person has to know of items that both places held, or that somebody removed from the new one.
void tellOfBoth(const SwitchStore::Moved& moved) {
  std::optional<PlimWords::Phrase> told;
  const auto tell = [&](const std::vector<std::string>& names, auto text) {
    if (names.empty()) return;
    const PlimWords::Phrase next = text(Base::joined(names, ", "));
    told = told ? phrase("%@. %@", *told, next) : next;
  };
  tell(moved.merged, [](const std::string& names) {
    return phrase("옮겼어요. 새 위치에 다른 값이 있던 것은 나중 값을 쓰고 앞의 것은 예전 값으로 남겼어요: %@", names);
  });
  tell(moved.renamed, [](const std::string& names) {
    return phrase("옮겼어요. 새 위치에 같은 이름이 있어 새 이름으로 함께 둔 것: %@", names);
  });
  tell(moved.again, [](const std::string& names) {
    return phrase("옮겼어요. 그사이 한쪽에서 지웠지만 다른 쪽에 남아 있어서 다시 있는 것: %@", names);
  });
  if (told) throw OptionDone(*told);
}

SwitchStore::Moved moved(SwitchStore& store, const std::string& to, bool copying, const std::string& who,
                         const SwitchStore::Copy* copy = nullptr) {
  const SwitchStore::Moved moved = store.move(
      to, copying, [&] { VaultFile::write("place", to); }, copy);
  logLine("vault: moved to " + to + " by " + who + ", " + std::to_string(moved.brought) + " copied");
  return moved;
}

/// Moves the vault, and tells what came of it.
void movePlace(const std::function<SwitchStore::Moved()>& move) {
  SwitchStore::Moved done;
  try {
    done = move();
  } catch (const std::exception& error) {
    throw OptionRefused(phrase("옮기지 못해 그대로 두었어요: %@", whyOf(error)));
  }
  tellOfBoth(done);
}

HostOptionEntry placeEntry() {
  auto later = [](Host& host, const ChangeOption& change, const std::string& who) -> Work {
    const auto choice = std::ranges::find(placeChoices, change.value, &PlaceChoice::id);
    if (choice == std::end(placeChoices) || host.vault.store->current().id == choice->place) return {};
    return [&store = *host.vault.store, place = std::string(choice->place), copying = change.value != VaultFile::input,
            who] { movePlace([&] { return moved(store, place, copying, who); }); };
  };
  return {.id = "vaultPlace", .rows = placeRows, .pick = later, .many = true};
}

// The way on.

/// Without a vault that can be read the person still gets to keep something: on this machine.
std::vector<HostOption> elsewhereRows(const Host& host, Lang lang) {
  const PlimWords::Phrase* why = host.vaultShown.snapshot->names.failed();
  const SwitchStore& store = *host.vault.store;
  if (!why || store.current().id == here) return {};
  HostOption row = RowPlace{"vaultElsewhere", vault, "이 컴퓨터에서 이어 쓰기"}.row(
      lang, say(phrase("금고를 읽지 못해요: %@", *why), lang));
  row.change = HostOption::Change::elsewhere;
  const auto& doubt = host.vaultShown.snapshot->doubt;
  const size_t copied = store.current().id == shared ? host.vaultShown.snapshot->copied : 0;
  const bool withItems = copied > 0;
  const bool isEarlier = doubt && doubt->kind == PlimVault::VaultDoubt::Kind::earlier && !doubt->isKnown;
  const PlimWords::Phrase known = phrase(
      "이 컴퓨터가 마지막으로 본 항목 %@개를 가져와, 금고를 여기에서 써요. 컴퓨터를 다시 시작하면 더는 모를 수 "
      "있어요. 그 금고를 다시 읽게 되면 금고 위치에서 돌아갈 수 있어요",
      copied);
  const PlimWords::Phrase earlier = phrase(
      "서버에 있는 예전 상태의 항목을 이 컴퓨터로 가져와, 금고를 여기에서 써요. 이 컴퓨터에 더 새 값이 있으면 "
      "그것이 남아요");
  const PlimWords::Phrase none = phrase(
      "이 컴퓨터에 있는 항목으로 금고를 써요. 지금 읽지 못하는 금고의 항목은 오지 않아요. 그 금고의 열쇠는 "
      "남으니, 다시 읽게 되면 금고 위치에서 돌아갈 수 있어요");
  row.action = RowChoice{withItems ? "items" : "empty", "이어 쓰기",
                         !withItems  ? none
                         : isEarlier ? earlier
                                     : known}
                   .in(lang);
  row.action->confirm = say(withItems ? phrase("금고를 이 컴퓨터로 옮겨 이어 쓸까요?")
                                      : phrase("지금 금고의 항목 없이 이 컴퓨터에서 이어 쓸까요?"),
                            lang);
  return {row};
}

/// With the items of the shared vault, as far as they are known, or without any.
void goElsewhere(SwitchStore& store, PlimVault::E2EStore* from, const std::string& who) {
  movePlace([&] {
    const std::optional<PlimVault::E2EStore::Copy> its = from ? from->copy() : std::nullopt;
    if (from && !its) throw PlimVault::VaultRefusal(PlimVault::VaultRefusal::Kind::notAMember);
    const auto copy = its ? std::optional(SwitchStore::Copy{*its->items, its->isEarlier}) : std::nullopt;
    return moved(store, here, copy.has_value(), who, copy ? &*copy : nullptr);
  });
}

HostOptionEntry elsewhereEntry() {
  auto later = [](Host& host, const ChangeOption& change, const std::string& who) -> Work {
    const std::shared_ptr<PlimVault::E2EStore> from = change.value == "items" ? host.vault.shared : nullptr;
    return [&store = *host.vault.store, from, who] { goElsewhere(store, from.get(), who); };
  };
  return {.id = "vaultElsewhere", .rows = elsewhereRows, .pick = later};
}

}  // namespace

HostOptionEntries vaultPlaceOptions() { return {placeEntry(), elsewhereEntry()}; }

}  // namespace plim_host
