#include "PlimCore/Vault/EarlierPasswords.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

StoredItem stored(SecretStore& store, const std::string& name) {
  const std::vector<KeptSecret> items = store.items();
  const KeptSecret* kept = current(items, name);
  std::optional<std::string> value = kept ? store.value(name) : std::nullopt;
  if (!value) throw SecretUnknown(SecretRef{SecretRef::Kind::named, name});
  return {*std::move(value), kept->item};
}

}  // namespace

EarlierPasswords earlierPasswords(const VaultValue& value) {
  EarlierPasswords earlier;
  for (size_t at = 0; at < value.previous.size(); at++) {
    const auto since = static_cast<int64_t>(value.changed.value_or(0) * 1000);
    earlier.push_back({fmt::format("{}.{}.{}", at + 1, value.previous.size(), since),
                       static_cast<int64_t>(Base::characters(value.previous[at]))});
  }
  return earlier;
}

std::map<std::string, EarlierPasswords> earlierPasswords(SecretStore& store) {
  std::map<std::string, EarlierPasswords> all;
  for (const auto& [name, value] : store.allValues()) {
    if (EarlierPasswords its = earlierPasswords(VaultValue::of(value)); !its.empty()) all.emplace(name, std::move(its));
  }
  return all;
}

bool stepBack(SecretStore& store, const std::string& name, double at) {
  return store.asOne([&](SecretStore& store) {
    StoredItem kept = stored(store, name);
    VaultValue value = VaultValue::of(kept.value);
    if (value.previous.empty()) return false;
    // The present one goes behind all others, so that each has its turn.
    std::swap(value.main, value.previous.front());
    std::ranges::rotate(value.previous, value.previous.begin() + 1);
    value.changed = at;
    kept.item.refused.reset();
    kept.item.hasPassword = true;
    store.keep(value.stored(), kept.item);
    return true;
  });
}

bool putBack(SecretStore& store, const std::string& name, const std::string& id, const CorePolicy& policy, double at) {
  return store.asOne([&](SecretStore& store) {
    const StoredItem kept = stored(store, name);
    const VaultValue value = VaultValue::of(kept.value);
    const EarlierPasswords earlier = earlierPasswords(value);
    const auto found = std::ranges::find(earlier, id, &EarlierPassword::id);
    if (found == earlier.end()) return false;
    change(store, kept.item, value.previous[static_cast<size_t>(found - earlier.begin())], {}, policy, at);
    return true;
  });
}

}  // namespace PlimCore
