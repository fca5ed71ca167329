#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/VaultDesk/VaultBrowser.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Options/VaultDialogs.h"

/// Passwords that another one took the place of, to be put back where a site refused that.
namespace plim_host {
namespace {

using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimWords::Lang;
using PlimWords::Phrase;
using PlimWords::phrase;

constexpr const char *earlierID = "vaultEarlier", *back = "back";

HostOption rowOf(const std::string& item, const PlimCore::EarlierPasswords& earlier, Lang lang) {
  std::vector<RowChoice> choices;
  for (size_t at = 0; at < earlier.size(); at++) {
    choices.push_back({earlier[at].id, phrase("%@ · %@", stepsBack(at), phrase("%@자", earlier[at].characters))});
  }
  const RowPlace place{std::string(earlierID) + "." + item, PlimProtocol::OptionPages::vault, item, "예전 비밀번호"};
  HostOption row = place.row(lang, say(phrase("%@개", earlier.size()), lang), choices);
  row.action = RowChoice{back, "되돌리기", "바로 전 비밀번호를 다시 써요. 또 누르면 그 전 것으로 가요"}.in(lang);
  row.action->confirm = say(
      phrase("%@에 바로 전 비밀번호(%@)를 다시 쓸까요? 지금 것은 예전 비밀번호로 남아요", item, row.choices[0].title),
      lang);
  row.reveals = true;
  return row;
}

std::vector<HostOption> rows(const Host& host, Lang lang) {
  std::vector<HostOption> rows;
  for (const auto& [item, earlier] : host.vaultShown.snapshot->earlier) rows.push_back(rowOf(item, earlier, lang));
  return rows;
}

/// Enough of a password for whoever knows it.
Phrase glimpse(const std::string& password) {
  constexpr int64_t forBoth = 8;
  const auto characters = static_cast<int64_t>(Base::characters(password));
  const std::string first(Base::first(password, 1));
  return phrase("%@ (%@)", characters < forBoth ? first + "…" : first + "…" + std::string(Base::last(password, 1)),
                phrase("%@자", characters));
}

/// Whole values show on this machine's own screen alone.
void tellDevice(PlimCore::SecretStore& vault, const std::string& item) {
  const auto value = PlimCore::VaultValue::of(vault.value(item).value_or(""));
  Phrase said = phrase("%@: 지금 %@", item, glimpse(value.main));
  for (size_t at = 0; at < value.previous.size(); at++) {
    said = phrase("%@, %@ %@", said, stepsBack(at), glimpse(value.previous[at]));
  }
  throw OptionDone(said);
}

void restore(PlimCore::SecretStore& vault, const std::string& item, const std::string& picked,
             const PlimCore::Policy& policy) {
  const double now = Base::systemWallClock().since1970();
  const bool isDone = picked == back ? stepBack(vault, item, now) : putBack(vault, item, picked, policy, now);
  if (!isDone) throw OptionRefused(phrase("비밀번호가 그사이 바뀌었어요. 다시 골라 주세요"));
}

std::function<void()> later(Host& host, const ChangeOption& change, const std::string& who, const OptionAsker& asker) {
  const std::string item = change.part();
  PlimCore::SecretStore& vault = *host.vault.store;
  if (change.value == HostOption::shows) {
    if (!asker.device) return showingValue(host, item, who, asker);
    return passingLock(host, item, asker, [&vault, item] { tellDevice(vault, item); });
  }
  return passingLock(host, item, asker, [&vault, &policy = host.policy, item, picked = change.value, who] {
    restore(vault, item, picked, policy);
    logLine("vault: an earlier password of " + item + " put back by " + who);
  });
}

}  // namespace

HostOptionEntries earlierPasswordOptions() {
  auto basis = [](const Host& host) { return RowBasis{host.vaultShown.snapshot}; };
  return {{.id = earlierID, .rows = rows, .pick = later, .basis = basis, .many = true}};
}

}  // namespace plim_host
