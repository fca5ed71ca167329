#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/FillPolicy.h"
#include "PlimCore/Vault/OneTimeSecret.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Import/ImportPlan.h"
#include "PlimFill/Passkeys/PasskeyAuthenticator.h"
#include "PlimFill/Passkeys/PasskeyHome.h"

/// How a plan comes into the vault.
namespace PlimFill {
namespace {

using PlimCore::KeptSecret;
using PlimCore::StoredItem;
using PlimCore::TypedItem;
using PlimCore::VaultItem;
using PlimCore::VaultValue;
using PlimCore::WebOrigin;
using Refusal = TypedItem::Refusal;

void addPlaces(const ImportPlan::Row& row, VaultItem& item, const PlimCore::FillPolicy& policy) {
  for (const TypedItem::Place& each : row.places) {
    const auto* site = std::get_if<TypedItem::Site>(&each);
    const auto origin = site ? WebOrigin::of(site->address) : std::nullopt;
    if (!origin || item.places.size() >= size_t(policy.vaultPlacesMax)) continue;
    const auto place = PlimCore::VaultPlace::site(*origin, PlimCore::VaultSite::Match::site);
    if (std::ranges::find(item.places, place) == item.places.end()) item.places.push_back(place);
  }
}

/// A kept login with what the row brings; the same when that is nothing.
StoredItem withRow(const StoredItem& kept, const ImportPlan::Row& row, const PlimCore::FillPolicy& policy, double at) {
  VaultItem item = kept.item;
  VaultValue value = VaultValue::of(kept.value);
  if (std::holds_alternative<ImportPlan::Differs>(row.fate) && row.replace) {
    value = value.changing(row.entry.password, policy.vaultPreviousMax, at);
    item.refused.reset();
    item.hasPassword = !row.entry.password.empty();
  }
  addPlaces(row, item, policy);
  const std::string seed(Base::trimmed(row.entry.oneTime));
  const bool isSeed =
      !seed.empty() && Base::characters(seed) <= size_t(policy.vaultTypedValueMax) && PlimCore::OneTimeSecret::of(seed);
  if (!value.oneTime && isSeed) value.oneTime = seed;
  item.hasOneTime = value.oneTime.has_value();
  if (item == kept.item && value == VaultValue::of(kept.value)) return kept;
  return {value.storedWithin(policy.vaultStoredMax), std::move(item)};
}

/// Collects what is written, and writes it at the end.
class Keeping {
 public:
  Keeping(PlimCore::SecretStore& store, bool withValues, PlimCore::VaultAgents agents,
          const PlimCore::FillPolicy& policy)
      : agents_(agents), policy_(policy) {
    for (KeptSecret& each : store.items()) {
      names_.insert(each.name());
      items_.push_back(std::move(each.item));
    }
    if (withValues) values_ = store.allValues();
  }

  void change(const ImportPlan::Row& row, const std::string& name, double at) {
    const std::optional<StoredItem> kept = stored(name);
    if (!kept) return;
    StoredItem next = withRow(*kept, row, policy_, at);
    if (next != *kept) put(std::move(next));
  }

  void add(const ImportPlan::Row& row) {
    if (names_.contains(row.name)) return refuse(row, {Refusal::Kind::taken, row.name});
    auto checked = row.typed().checked(policy_);
    if (const auto* refusal = std::get_if<Refusal>(&checked)) return refuse(row, *refusal);
    VaultItem item = std::get<VaultItem>(std::move(checked));
    item.agents = agents_;
    VaultValue value{.main = row.secret()};
    const std::string seed(Base::trimmed(row.entry.oneTime));
    if (!seed.empty() && !item.kind.isNote()) value.oneTime = seed;
    item.hasOneTime = value.oneTime.has_value();
    put({value.stored(), std::move(item)});
  }

  void add(const ImportPlan::PasskeyRow& row) {
    const PlimCore::Passkey& passkey = row.imported.passkey;
    const VaultItem* login = PasskeyHome::login(passkey, pool(), false, PlimCore::PublicSuffixes::standard());
    const std::optional<StoredItem> home = login ? stored(login->name) : std::nullopt;
    std::string name = row.name;
    if (!home && names_.contains(name)) name = PasskeyAuthenticator::itemName(passkey.site, names_);
    put(PasskeyHome::holding(passkey, row.imported.key, home, name, agents_));
  }

  const ImportPlan::Outcome& outcome() const { return outcome_; }

  ImportPlan::Outcome write(PlimCore::SecretStore& store) {
    const int64_t room = std::max<int64_t>(policy_.vaultItemsMax - int64_t(items_.size()), 0);
    if (outcome_.added > room) throw ImportPlan::NoRoom(policy_.vaultItemsMax);
    store.keepAll(writes_);
    return std::move(outcome_);
  }

 private:
  void refuse(const ImportPlan::Row& row, const Refusal& why) { outcome_.refused.push_back({row.id, row.name, why}); }

  /// The item as it will be; missing when its value is.
  std::optional<StoredItem> stored(const std::string& name) const {
    const auto written = std::ranges::find(writes_, name, [](const StoredItem& each) { return each.item.name; });
    if (written != writes_.end()) return *written;
    const auto item = std::ranges::find(items_, name, &VaultItem::name);
    const auto value = values_.find(name);
    if (item == items_.end() || value == values_.end()) return std::nullopt;
    return StoredItem{value->second, *item};
  }

  /// Writes an item once, whatever comes to it, and counts it once.
  void put(StoredItem next) {
    const std::string name = next.item.name;
    if (!pool_.empty()) {
      const auto pooled = std::ranges::find(pool_, name, &VaultItem::name);
      pooled == pool_.end() ? pool_.push_back(next.item) : void(*pooled = next.item);
    }
    const auto written = std::ranges::find(writes_, name, [](const StoredItem& each) { return each.item.name; });
    if (written != writes_.end()) {
      *written = std::move(next);
      return;
    }
    (names_.insert(name).second ? outcome_.added : outcome_.changed)++;
    writes_.push_back(std::move(next));
  }

  /// Every item as it will be, what is written first.
  const PasskeyHome::Items& pool() {
    if (!pool_.empty()) return pool_;
    for (const StoredItem& each : writes_) pool_.push_back(each.item);
    for (const VaultItem& each : items_) {
      if (std::ranges::find(pool_, each.name, &VaultItem::name) == pool_.end()) pool_.push_back(each);
    }
    return pool_;
  }

  const PlimCore::VaultAgents agents_;
  const PlimCore::FillPolicy& policy_;
  PasskeyHome::Items items_;                   // as kept before
  std::map<std::string, std::string> values_;  // theirs, when they are needed
  std::set<std::string> names_;                // of all items, new ones too
  std::vector<StoredItem> writes_;
  PasskeyHome::Items pool_;
  ImportPlan::Outcome outcome_;
};

bool needsValues(const ImportPlan& plan) {
  return std::ranges::any_of(plan.rows,
                             [](const ImportPlan::Row& row) {
                               return row.take && (std::holds_alternative<ImportPlan::Kept>(row.fate) ||
                                                   std::holds_alternative<ImportPlan::Differs>(row.fate));
                             }) ||
         std::ranges::any_of(plan.passkeys, [](const ImportPlan::PasskeyRow& row) { return row.take && !row.held; });
}

/// All that is taken, ready to be written.
Keeping kept(const ImportPlan& plan, PlimCore::SecretStore& store, PlimCore::VaultAgents agents,
             const PlimCore::FillPolicy& policy, double at) {
  Keeping keeping(store, needsValues(plan), agents, policy);
  for (const ImportPlan::Row& row : plan.rows) {
    if (!row.take) continue;
    if (const auto* kept = std::get_if<ImportPlan::Kept>(&row.fate)) keeping.change(row, kept->name, at);
    if (const auto* differs = std::get_if<ImportPlan::Differs>(&row.fate)) keeping.change(row, differs->name, at);
    if (std::holds_alternative<ImportPlan::New>(row.fate)) keeping.add(row);
  }
  for (const ImportPlan::PasskeyRow& row : plan.passkeys) {
    if (row.take && !row.held) keeping.add(row);
  }
  return keeping;
}

}  // namespace

ImportPlan::NoRoom::NoRoom(int64_t max)
    : std::runtime_error("the vault holds up to " + std::to_string(max) + " items"),
      phrase(PlimWords::phrase("금고에는 %@개까지 넣을 수 있어요. 몇 개를 빼고 다시 넣어 주세요", max)) {}

ImportPlan::Outcome ImportPlan::keep(PlimCore::SecretStore& store, PlimCore::VaultAgents agents,
                                     const PlimCore::FillPolicy& policy, double at) const {
  return store.asOne([&](PlimCore::SecretStore& store) { return kept(*this, store, agents, policy, at).write(store); });
}

ImportPlan::Outcome ImportPlan::preview(PlimCore::SecretStore& store, const PlimCore::FillPolicy& policy) const {
  return kept(*this, store, PlimCore::VaultAgents::all, policy, 0).outcome();
}

}  // namespace PlimFill
