#include <algorithm>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimFill/SignIn/LoginMerge.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Options/VaultNews.h"

namespace plim_host {
namespace {

using PlimCore::VaultFinding;
using PlimCore::VaultHealthItem;
using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr const char *healthID = "vaultHealth", *healthSection = "금고 점검", *merges = "merge.";

std::string grouped(int64_t count) {
  std::string digits = std::to_string(count);
  for (size_t at = digits.size(); at > 3; at -= 3) digits.insert(at - 3, ",");
  return digits;
}

PlimWords::Phrase wordsOf(const std::string& item, const VaultFinding& finding, double now) {
  constexpr double year = 365 * 86400.0;
  return std::visit(
      Base::ByKind{[](const VaultFinding::Breached& it) { return phrase("유출 %@회", grouped(it.count)); },
                   [&](const VaultFinding::Reused& it) {
                     return phrase("같은 비밀번호: %@", Base::joined(it.items.besides(item), ", "));
                   },
                   [&](const VaultFinding::Old& it) {
                     return phrase("%@년 넘게 그대로예요",
                                   std::max(int64_t{1}, static_cast<int64_t>((now - it.since) / year)));
                   },
                   [](const PlimCore::RefusedSignIn& it) { return phrase("%@에서 로그인이 거부됐어요", it.site); },
                   [&](const VaultFinding::SameAccount& it) {
                     return phrase("같은 계정: %@", Base::joined(it.items.besides(item), ", "));
                   },
                   [](const VaultFinding::Weak&) { return phrase("약해요"); },
                   [](const VaultFinding::TwoFactor&) { return phrase("2FA를 켤 수 있어요"); }},
      finding.value);
}

std::optional<HostOption::Choice> mergeButton(const VaultHealthItem& item, Lang lang) {
  const std::string twins = Base::joined(twinsOf(item), ", ");
  if (twins.empty()) return std::nullopt;
  const auto details = phrase(
      "%@을(를) %@에 합쳐요. 사이트·패스키·2FA를 모으고, 비밀번호는 %@ 것을 쓰며 다른 비밀번호는 예전 비밀번호로 "
      "남아요. %@이라는 이름도 계속 통해요",
      twins, item.name, item.name, twins);
  HostOption::Choice merge = RowChoice{merges + item.name, "합치기", details}.in(lang);
  merge.confirm = say(phrase("%@이(가) %@ 하나가 돼요", twins, item.name), lang);
  return merge;
}

HostOption healthRow(const std::string& id, RowText title, const PlimWords::Phrase& value, Lang lang) {
  HostOption row =
      RowPlace{id, PlimProtocol::OptionPages::vault, std::move(title), healthSection}.row(lang, say(value, lang));
  row.change = HostOption::Change::elsewhere;
  return row;
}

HostOption firstRow(const Host& host, Lang lang) {
  if (host.vault.gate->isOpen()) {
    return healthRow(healthID, "살펴보는 중이에요", phrase("금고의 비밀번호를 이 Mac 안에서만 살펴봐요"), lang);
  }
  return healthRow(healthID, "금고를 열면 살펴봐요", phrase("잠긴 금고는 살펴보지 않아요"), lang);
}

std::vector<HostOption> healthRows(const Host& host, Lang lang) {
  const std::optional<PlimCore::VaultHealthReport>& report = host.vaultCheck.report;
  if (!report) return {firstRow(host, lang)};
  const std::string id = healthID;
  std::vector<HostOption> rows;
  if (report->breachesMissed) {
    rows.push_back(healthRow(id + ".missed", "유출은 확인하지 못했어요",
                             phrase("haveibeenpwned.com에 닿지 못했어요. 내일 또는 금고가 바뀌면 다시 확인해요"),
                             lang));
  }
  if (report->items.empty()) {
    rows.push_back(
        healthRow(id, "고칠 것이 없어요", phrase("유출되거나 겹치거나 약하거나 오래된 비밀번호가 없어요"), lang));
  }
  const double now = Base::systemWallClock().since1970();
  for (size_t at = 0; at < report->items.size() && at < static_cast<size_t>(host.policy.vaultHealthShown); at++) {
    const VaultHealthItem& item = report->items[at];
    std::vector<std::string> words;
    for (const VaultFinding& finding : item.findings) words.push_back(say(wordsOf(item.name, finding, now), lang));
    rows.push_back(healthRow(id + "." + std::to_string(at), item.name, phrase("%@", Base::joined(words, " · ")), lang));
    rows.back().action = mergeButton(item, lang);
  }
  return rows;
}

/// The store may ask a server, so the loop does not wait for it. The press names the item, as another one may stand
/// in its row by now.
std::function<void()> merge(Host& host, const ChangeOption& change, const std::string& who) {
  const auto& report = host.vaultCheck.report;
  if (!report || !change.value.starts_with(merges)) return {};
  const std::string name = change.value.substr(std::string_view(merges).size());
  const auto item = std::ranges::find(report->items, name, &VaultHealthItem::name);
  if (item == report->items.end()) return {};
  const std::vector<std::string> twins = twinsOf(*item);
  if (twins.empty()) return {};
  return [&store = *host.vault.store, &policy = host.policy, twins, name, who] {
    PlimFill::LoginMerge::merge(store, twins, name, policy);
    logLine("vault: merged " + Base::joined(twins, ", ") + " into " + name + " by " + who);
  };
}

/// A list that may be asked for; a change looks through the vault anew.
HostOptionEntry lookupEntry(const std::string& id, RowText title, std::vector<RowChoice> choices,
                            bool (*isOn)(const PlimCore::Policy&), const std::string& key, const std::string& called) {
  const RowPlace place{id, PlimProtocol::OptionPages::vault, std::move(title), healthSection};
  return {.id = id,
          .rows =
              [=](const Host& host, Lang lang) {
                return std::vector<HostOption>{place.row(lang, isOn(host.policy) ? "on" : "off", choices)};
              },
          .pick =
              [=](Host& host, const ChangeOption& change, const std::string& who) {
                VaultFile::write(key, change.value);
                logLine("vault: " + called + " " + change.value + " by " + who);
                host.post(vaultCheckDue());
              }};
}

}  // namespace

HostOptionEntries vaultHealthOptions() {
  return {lookupEntry("vaultBreaches", "유출 확인",
                      onOff("비밀번호 해시의 앞 5글자만 haveibeenpwned.com에 보내 유출된 적 있는지 봐요",
                            "유출은 확인하지 않아요. 나머지 점검은 이 Mac 안에서 그대로 해요"),
                      VaultFile::breaches, "breaches", "breach lookup"),
          lookupEntry(
              "vaultTwoFactor", "2FA 안내",
              onOff("2FA Directory(2factorauth)의 공개 목록을 하루 한 번 통째로 받아, 2FA를 켤 수 있는 사이트를 알려요",
                    "목록을 받지 않아요"),
              VaultFile::twoFactor, "twoFactor", "2FA Directory list"),
          {.id = healthID, .rows = healthRows, .pick = merge, .many = true}};
}

}  // namespace plim_host
