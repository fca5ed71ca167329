#include "PlimFill/SignIn/LoginMerge.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Settings/FillPolicy.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimFill::LoginMerge {
namespace {

using PlimCore::KeptSecret;
using PlimCore::StoredItem;
using PlimCore::VaultItem;
using PlimCore::VaultValue;

/// What all logins of one site or app have in common.
std::string placeKey(const PlimCore::VaultPlace& place, const PlimCore::PublicSuffixes& suffixes) {
  if (const std::string* app = place.bundleID()) return "app " + *app;
  return "site " + suffixes.registrable(place.site()->origin.host);
}

std::string accountKey(const VaultItem& item) { return Base::lower(Base::trimmedBlanks(item.kind.login()->account)); }

/// Logins are twins when one of their places is the same and `begin` gives the same for both.
template <class Begin>
Twins twins(const std::vector<KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes, Begin begin) {
  std::map<std::string, std::set<std::string>> together;  // names by what they have in common
  for (const KeptSecret& each : items) {
    const std::optional<std::string> beginning = each.item.kind.login() ? begin(each.item) : std::nullopt;
    if (!beginning) continue;
    for (const PlimCore::VaultPlace& place : each.item.places) {
      together[*beginning + "\n" + placeKey(place, suffixes)].insert(each.name());
    }
  }
  std::map<std::string, std::set<std::string>> found;
  for (const auto& [key, names] : together) {
    if (names.size() < 2) continue;
    for (const std::string& name : names) found[name].insert(names.begin(), names.end());
  }
  Twins twins;
  for (auto& [name, names] : found) {
    names.erase(name);
    twins[name] = {names.begin(), names.end()};
  }
  return twins;
}

/// Adds what is not there yet.
template <class T, class Same>
void addNew(std::vector<T>& list, const std::vector<T>& more, Same same) {
  for (const T& each : more) {
    if (std::ranges::none_of(list, [&](const T& its) { return same(its, each); })) list.push_back(each);
  }
}

/// Each once, without the one that is in force.
std::vector<std::string> tidy(const std::vector<std::string>& texts, const std::string& current) {
  std::vector<std::string> kept;
  for (const std::string& each : texts) {
    if (each != current && std::ranges::find(kept, each) == kept.end()) kept.push_back(each);
  }
  return kept;
}

/// Adds a login's passwords to a merged one, which takes the latest as its own when it has none.
void addPasswords(const VaultItem& from, const VaultValue& value, VaultItem& item, VaultValue& merged) {
  std::vector<std::string> passwords = value.previous;
  if (from.hasPassword) passwords.insert(passwords.begin(), value.main);
  if (passwords.empty()) return;
  if (!item.hasPassword || merged.main.empty()) {
    merged.main = passwords.front();
    merged.changed = value.changed;
    passwords.erase(passwords.begin());
    item.hasPassword = true;
    if (item.kind.login() && item.kind.login()->account.empty() && from.kind.login()) item.kind = from.kind;
  }
  merged.previous.insert(merged.previous.end(), passwords.begin(), passwords.end());
}

PlimCore::SecretUnknown noLogin(const std::string& name) {
  return PlimCore::SecretUnknown({PlimCore::SecretRef::Kind::named, name});
}

const VaultItem& loginNamed(const std::vector<KeptSecret>& items, const std::string& name) {
  const KeptSecret* found = PlimCore::current(items, name);
  if (!found || !found->item.kind.login()) throw noLogin(name);
  return found->item;
}

}  // namespace

Twins sameAccount(const std::vector<KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes) {
  return twins(items, suffixes, [](const VaultItem& item) { return Base::unlessEmpty(accountKey(item)); });
}

Twins sameSite(const std::vector<KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes) {
  return twins(items, suffixes, [](const VaultItem&) { return std::optional(std::string()); });
}

StoredItem merged(const std::vector<StoredItem>& others, const StoredItem& target, int64_t keep) {
  VaultItem item = target.item;
  VaultValue value = VaultValue::of(target.value);
  for (const StoredItem& other : others) {
    const VaultValue its = VaultValue::of(other.value);
    addNew(item.places, other.item.places, std::equal_to());
    addNew(item.passkeys, other.item.passkeys,
           [](const PlimCore::Passkey& a, const PlimCore::Passkey& b) { return a.credential == b.credential; });
    value.keys.insert(its.keys.begin(), its.keys.end());
    if (!value.oneTime) value.oneTime = its.oneTime;
    addPasswords(other.item, its, item, value);
    item.narrow(other.item);
    item.formerNames.push_back(other.item.name);
    item.formerNames.insert(item.formerNames.end(), other.item.formerNames.begin(), other.item.formerNames.end());
  }
  value.previous = tidy(value.previous, value.main);
  std::erase(value.previous, "");
  if (value.previous.size() > size_t(std::max<int64_t>(keep, 0)))
    value.previous.resize(size_t(std::max<int64_t>(keep, 0)));
  item.formerNames = tidy(item.formerNames, item.name);
  item.hasOneTime = value.oneTime.has_value();
  return {value.stored(), std::move(item)};
}

void add(PlimCore::SecretStore& store, const PlimCore::VaultPlace& place, const std::string& name) {
  store.asOne([&](PlimCore::SecretStore& store) {
    VaultItem item = loginNamed(store.items(), name);
    if (std::ranges::find(item.places, place) != item.places.end()) return;
    item.places.push_back(place);
    store.describe(item);
  });
}

void merge(PlimCore::SecretStore& store, const std::vector<std::string>& names, const std::string& target,
           const PlimCore::FillPolicy& policy) {
  store.asOne([&](PlimCore::SecretStore& store) {
    const std::vector<KeptSecret> items = store.items();
    const auto login = [&](const std::string& name) {
      const VaultItem& item = loginNamed(items, name);
      std::optional<std::string> value = store.value(name);
      if (!value) throw noLogin(name);
      return StoredItem{*std::move(value), item};
    };
    const StoredItem into = login(target);
    std::vector<StoredItem> others;
    for (const std::string& each : names) {
      if (each != target) others.push_back(login(each));
    }
    const StoredItem whole = merged(others, into, policy.vaultPreviousMax);
    store.keep(VaultValue::of(whole.value).storedWithin(policy.vaultStoredMax), whole.item);
    for (const StoredItem& each : others) store.remove(each.item.name);
  });
}

}  // namespace PlimFill::LoginMerge
