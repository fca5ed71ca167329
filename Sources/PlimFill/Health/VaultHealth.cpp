#include "PlimFill/Health/VaultHealth.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/PasswordStrength.h"
#include "PlimCore/Settings/FillPolicy.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/SignIn/LoginMerge.h"

namespace PlimFill::VaultHealth {
namespace {

using PlimCore::ItemNames;
using PlimCore::KeptSecret;
namespace PasswordStrength = PlimCore::PasswordStrength;
using PlimCore::VaultFinding;
using PlimCore::VaultHealthItem;
using PlimCore::VaultHealthReport;
using PlimCore::VaultValue;

struct Row {
  const PlimCore::VaultItem& item;
  VaultValue value;
};

std::vector<Row> rowsOf(const std::vector<KeptSecret>& items, const std::map<std::string, std::string>& values) {
  std::vector<Row> rows;
  for (const KeptSecret& each : items) {
    const auto stored = values.find(each.name());
    if (checks(each.item) && stored != values.end()) rows.push_back({each.item, VaultValue::of(stored->second)});
  }
  return rows;
}

bool offersCodes(const PlimCore::VaultItem& item, const TwoFactorSites& sites) {
  return std::ranges::any_of(item.places, [&](const PlimCore::VaultPlace& place) {
    return place.site() && sites.offer(*place.site(), PlimCore::PublicSuffixes::standard());
  });
}

/// Who has the same password, but for a login's twins. Items with the same answer share it.
class Reuse {
 public:
  explicit Reuse(const std::vector<Row>& rows) {
    for (const Row& row : rows) names_[row.value.main].insert(row.item.name);
  }

  std::optional<ItemNames> of(const Row& row, const ItemNames* twins) {
    const std::set<std::string>& names = names_.at(row.value.main);
    const auto [found, isNew] = answers_.try_emplace({row.value.main, twins});
    if (isNew) {
      std::vector<std::string> others;
      std::ranges::set_difference(names, twins ? twins->all() : std::vector<std::string>(), std::back_inserter(others));
      const bool isAlone = others.size() == (twins ? 0 : 1);
      if (!isAlone) found->second = ItemNames(std::move(others));
    }
    return found->second;
  }

 private:
  std::map<std::string_view, std::set<std::string>> names_;  // by password
  std::map<std::pair<std::string_view, const ItemNames*>, std::optional<ItemNames>> answers_;
};

/// What the password itself shows.
void addOwnFindings(const Row& row, const Against& against, std::vector<VaultFinding>& findings) {
  const std::string& password = row.value.main;
  if (PasswordStrength::isCommon(password) || PasswordStrength::bits(password) < against.policy.vaultWeakBits) {
    findings.push_back({VaultFinding::Weak{}});
  }
  if (row.value.changed && against.at - *row.value.changed > against.policy.vaultOldAfter) {
    findings.push_back({VaultFinding::Old{*row.value.changed}});
  }
  if (against.twoFactor && row.item.kind.login() && !row.item.hasOneTime && offersCodes(row.item, *against.twoFactor)) {
    findings.push_back({VaultFinding::TwoFactor{}});
  }
}

}  // namespace

VaultHealthReport report(PlimCore::SecretStore& store, BreachRange* breaches, Against against) {
  const std::vector<KeptSecret> items = store.items();
  const std::map<std::string, std::string> values = store.allValues();
  VaultHealthReport report;
  if (breaches) {
    std::set<std::string> passwords;
    for (Row& row : rowsOf(items, values)) passwords.insert(std::move(row.value.main));
    try {
      against.breached = BreachCheck::counts(passwords, *breaches);
    } catch (const std::exception& error) {
      report.breachesMissed = error.what();
    }
  }
  report.items = check(items, values, against);
  return report;
}

std::vector<VaultHealthItem> check(const std::vector<KeptSecret>& items,
                                   const std::map<std::string, std::string>& values, const Against& against) {
  const std::vector<Row> rows = rowsOf(items, values);
  const LoginMerge::Groups groups = LoginMerge::twins(items, values, PlimCore::PublicSuffixes::standard());
  const std::vector<ItemNames> shared(groups.begin(), groups.end());
  std::map<std::string_view, const ItemNames*> twins;
  for (const ItemNames& group : shared) {
    for (const std::string& name : group.all()) twins[name] = &group;
  }
  Reuse reuse(rows);

  std::vector<VaultHealthItem> found;
  for (const Row& row : rows) {
    const ItemNames* same = twins[row.item.name];
    std::vector<VaultFinding> findings;
    if (row.item.refused) findings.push_back({*row.item.refused});
    if (same) findings.push_back({VaultFinding::SameAccount{*same}});
    if (const auto leaked = against.breached.find(row.value.main); leaked != against.breached.end()) {
      findings.push_back({VaultFinding::Breached{leaked->second}});
    }
    if (auto others = reuse.of(row, same)) findings.push_back({VaultFinding::Reused{*std::move(others)}});
    addOwnFindings(row, against, findings);
    if (!findings.empty()) found.push_back({row.item.name, std::move(findings)});
  }
  std::ranges::sort(found, [](const VaultHealthItem& a, const VaultHealthItem& b) {
    return rank(a) != rank(b) ? rank(a) > rank(b) : Base::nfc(a.name) < Base::nfc(b.name);
  });
  return found;
}

bool checks(const PlimCore::VaultItem& item) {
  if (item.kind.login()) return item.hasPassword;
  return item.kind.isValue() &&
         std::ranges::any_of(item.places, [](const PlimCore::VaultPlace& place) { return place.site(); });
}

int rank(const VaultHealthItem& item) {
  int rank = static_cast<int>(item.findings.size());
  for (const VaultFinding& each : item.findings) {
    if (std::holds_alternative<VaultFinding::Breached>(each.value)) rank += 100;
    if (std::holds_alternative<PlimCore::RefusedSignIn>(each.value)) rank += 50;
  }
  return rank;
}

}  // namespace PlimFill::VaultHealth
