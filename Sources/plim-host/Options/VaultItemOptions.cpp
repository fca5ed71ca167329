#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimHost/Vault/DescribeAnew.h"
#include "PlimHost/VaultDesk/VaultBrowser.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Options/VaultDialogs.h"
#include "plim-host/Options/VaultReads.h"

namespace plim_host {
namespace {

using PlimCore::KeptSecret;
using PlimCore::VaultItem;
using PlimCore::VaultPlace;
using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::vault;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::whyOf;
using Work = std::function<void()>;

// What is kept.

std::string about(const KeptSecret& kept, Lang lang) {
  const VaultItem& item = kept.item;
  const std::string passkey = say(phrase("패스키"), lang);
  if (const auto* login = item.kind.login()) {
    std::vector<std::string> parts = {login->account};
    if (item.hasOneTime) parts.push_back("2FA");
    if (!item.passkeys.empty()) parts.push_back(passkey);
    return Base::joined(parts, " · ");
  }
  if (const PlimCore::Passkey* own = item.kind.passkey()) return own->user + " · " + passkey;
  if (item.kind.isNote()) return say(phrase("메모"), lang);
  if (!kept.kept) return say(phrase("보관 중"), lang);
  return say(phrase("%@ 보관", Base::monthAndDay(*kept.kept, Base::textOf(lang))), lang);
}

std::string use(const VaultItem& item) {
  std::string use = PlimCore::SecretRef{PlimCore::SecretRef::Kind::named, item.name}.description();
  if (!item.places.empty()) use += " · " + item.places.front().text();
  if (item.places.size() > 1) use += " · +" + std::to_string(item.places.size() - 1);
  return use;
}

std::optional<PlimProtocol::KeepLogin> loginOf(const VaultItem& item) {
  using PlimProtocol::KeepPlace;
  if (!item.kind.login() && !item.kind.isValue()) return std::nullopt;
  PlimProtocol::KeepLogin login{item.kind.login() ? item.kind.login()->account : "", {}, item.hasOneTime};
  for (const VaultPlace& place : item.places) {
    if (const std::string* app = place.bundleID()) {
      login.places.push_back({KeepPlace::App{*app}});
    } else {
      const PlimCore::VaultSite& site = *place.site();
      login.places.push_back({KeepPlace::Site{site.origin.text(), site.match == PlimCore::VaultSite::Match::host}});
    }
  }
  return login;
}

HostOption itemRow(const KeptSecret& kept, Lang lang) {
  const VaultItem& item = kept.item;
  HostOption row = RowPlace{"vault." + item.name, vault, item.name}.row(lang, about(kept, lang));
  row.change = HostOption::Change::elsewhere;
  row.how =
      item.kind.forAgents() && item.hasValue() ? use(item) : say(phrase("에이전트에게는 이름도 보이지 않아요"), lang);
  row.action =
      RowChoice{"remove", "지우기",
                "이 이름과 값을 금고에서 지워요. 다시 쓰려면 값 넣기로 넣거나, 에이전트가 keep_secret으로 넣고 "
                "폰에서 허락해요"}
          .in(lang);
  row.action->confirm = say(phrase("'%@' 값을 금고에서 지울까요? 되돌릴 수 없어요", item.name), lang);
  row.login = loginOf(item);
  if (row.login) row.takesOneTime = true;
  if (item.kind.isNote()) row.note = row.opensNote = true;
  if (item.reveals()) row.reveals = true;
  return row;
}

std::vector<HostOption> itemRows(const Host& host, Lang lang) {
  const auto& names = host.vaultShown.snapshot->names;
  const std::vector<KeptSecret>* items = names.read();
  PlimWords::Phrase state = phrase("읽는 중");
  if (names.failed()) state = phrase("읽지 못했어요: %@", *names.failed());
  if (items) state = items->empty() ? phrase("비어 있음") : phrase("%@개", items->size());
  HostOption head = RowPlace{"vault", vault, "보관 위치"}.row(lang, say(state, lang));
  head.change = HostOption::Change::elsewhere;
  head.how = say(host.vault.store->place(), lang);
  if (!items) return {head};
  if (items->empty()) {
    head.how = say(
        phrase(
            "%@. 다른 비밀번호 관리자에서 내보낸 파일은 터미널에서 ~/.local/bin/plim-host vault import 파일로 가져와요",
            host.vault.store->place()),
        lang);
  }
  head.keeps = RowChoice{PlimProtocol::KeepValue::takesLogins, "값 넣기",
                         "값이나 로그인(아이디와 암호, 쓰는 사이트)을 넣으면 Mac의 금고에만 들어가요. 이 기기에는 남지 "
                         "않고, 에이전트는 이름과 사이트만 봐요"}
                   .in(lang);
  std::vector<HostOption> rows = {head};
  rows.reserve(1 + items->size());
  for (const KeptSecret& kept : *items) rows.push_back(itemRow(kept, lang));
  return rows;
}

HostOptionEntry itemsEntry() {
  auto later = [](Host& host, const ChangeOption& change, const std::string& who, const OptionAsker& asker) -> Work {
    const std::string name = change.part();
    if (change.value == HostOption::shows) return showingValue(host, name, who, asker);
    if (change.value == HostOption::opens) return openingNote(host, name, who, asker);
    if (change.value != "remove") return {};
    return [&store = *host.vault.store, name, who] {
      store.remove(name);
      logLine("vault: removed " + name + " by " + who);
    };
  };
  auto basis = [](const Host& host) { return RowBasis{host.vaultShown.snapshot, host.vault.store->place().key}; };
  return {.id = "vault", .rows = itemRows, .pick = later, .basis = basis, .many = true};
}

// What agents may do with each.

struct Scope {
  const char *id, *section;
  bool (*has)(const VaultItem&);
  std::string (*value)(const VaultItem&);
  void (*set)(VaultItem&, const std::string& picked);
  PlimWords::Phrase (*asks)(const std::string& item) = nullptr;  ///< before the first choice is picked
};

std::string onOffText(bool on) { return on ? "on" : "off"; }

constexpr Scope scopes[] = {
    {"vaultScope", "에이전트 권한", [](const VaultItem& item) { return item.kind.forAgents(); },
     [](const VaultItem& item) { return std::string(Base::textOf(item.agents)); },
     [](VaultItem& item, const std::string& picked) {
       item.agents = Base::fromText<PlimCore::VaultAgents>(picked).value();
     }},
    {"vaultHold", "다시 묻지 않기",
     [](const VaultItem& item) { return item.kind.forAgents() && item.agents != PlimCore::VaultAgents::none; },
     [](const VaultItem& item) { return onOffText(item.hold); },
     [](VaultItem& item, const std::string& picked) { item.hold = picked == "on"; }},
    {"vaultPlain", "비밀 아님", [](const VaultItem& item) { return item.kind.isValue(); },
     [](const VaultItem& item) { return onOffText(item.plain); },
     [](VaultItem& item, const std::string& picked) { item.plain = picked == "on"; }, asksToShowPlainly}};

std::vector<RowChoice> choicesOf(const Scope& scope, const Host& host) {
  if (scope.id == scopes[0].id) {
    return {{"all", "모두"}, {"local", localAgents(isVaultShared(host))}, {"none", "사람만"}};
  }
  if (scope.id == scopes[1].id) {
    const auto minutes = static_cast<int64_t>(host.policy.vaultHold / 60);
    return onOff(
        phrase("같은 에이전트가 같은 곳에 넣으면 %@분 동안 다시 묻지 않아요. 금고가 잠기면 다시 물어요", minutes),
        "넣을 때마다 폰에서 물어요");
  }
  return onOff(
      "이 값은 비밀이 아니에요: 화면·명령 결과에서 가리지 않고, 에이전트가 글자 그대로 읽어요. 틀리면 비밀이 새요",
      "어디서든 가려요");
}

/// Changes the one thing that was picked; several picks follow each other. `device` is the key of the one that asked.
void pickScope(PlimCore::SecretStore& store, const Scope& scope, const std::string& name, const std::string& picked,
               const std::string& who, const std::optional<std::string>& device) {
  std::optional<Described> described;
  Guards::noting(device, store, {name},
                 [&] { described = describeAnew(store, name, [&](VaultItem& item) { scope.set(item, picked); }); });
  if (!described) return;
  const VaultItem& now = described->now;
  logLine("vault: " + name + " for agents: " + std::string(Base::textOf(now.agents)) +
          (now.hold ? ", a yes stands a while" : "") + (now.plain ? ", no secret" : "") + ", by " + who);
}

HostOptionEntry scopeEntry(const Scope& scope) {
  auto rows = [&scope](const Host& host, Lang lang) {
    std::vector<HostOption> rows;
    const std::vector<KeptSecret>* items = host.vaultShown.snapshot->names.read();
    if (!items) return rows;
    rows.reserve(items->size());
    const std::vector<RowChoice> choices = choicesOf(scope, host);
    for (const KeptSecret& kept : *items) {
      if (!scope.has(kept.item)) continue;
      const RowPlace place{std::string(scope.id) + "." + kept.name(), vault, kept.name(), scope.section};
      rows.push_back(place.row(lang, scope.value(kept.item), choices));
      if (scope.asks) rows.back().choices.front().confirm = say(scope.asks(kept.name()), lang);
    }
    return rows;
  };
  auto later = [&scope](Host& host, const ChangeOption& change, const std::string& who,
                        const OptionAsker& asker) -> Work {
    const std::string name = change.part();
    return [&store = *host.vault.store, &scope, name, picked = change.value, who, device = keyOf(host, asker)] {
      pickScope(store, scope, name, picked, who, device);
    };
  };
  auto basis = [](const Host& host) { return RowBasis{host.vaultShown.snapshot}; };
  return {.id = scope.id, .rows = rows, .pick = later, .basis = basis, .many = true};
}

}  // namespace

HostOptionEntries vaultItemOptions() { return {itemsEntry()}; }

HostOptionEntries vaultScopeOptions() {
  HostOptionEntries entries;
  for (const Scope& scope : scopes) entries.push_back(scopeEntry(scope));
  return entries;
}

}  // namespace plim_host
