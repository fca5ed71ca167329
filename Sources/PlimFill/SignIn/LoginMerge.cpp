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

/// The logins for which `begin` gives the same, by place.
template <class Begin>
Groups together(const std::vector<KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes, Begin begin) {
  std::map<std::string, std::set<std::string>> names;  // by what they have in common
  for (const KeptSecret& each : items) {
    const std::optional<std::string> beginning = each.item.kind.login() ? begin(each.item) : std::nullopt;
    if (!beginning) continue;
    for (const PlimCore::VaultPlace& place : each.item.places) {
      names[*beginning + "\n" + placeKey(place, suffixes)].insert(each.name());
    }
  }
  Groups groups;
  for (const auto& [key, its] : names) {
    if (its.size() > 1) groups.insert({its.begin(), its.end()});
  }
  return groups;
}

bool isSameHost(const PlimCore::VaultPlace& a, const PlimCore::VaultPlace& b) {
  if (!a.site() || !b.site()) return a == b;
  return hostOf(a.site()->origin) == hostOf(b.site()->origin);
}

/// A login with its value read.
struct Login {
  const VaultItem* item;
  VaultValue value;

  /// Two logins of one account and site can be the same one.
  bool canBe(const Login& other) const {
    if (value.hasOtherCodes(other.value)) return false;
    if (!item->hasPassword || !other.item->hasPassword || value.main == other.value.main) return true;
    const auto &own = item->places, &its = other.item->places;
    return own.empty() || its.empty() || std::ranges::find_first_of(own, its, isSameHost) != own.end();
  }
};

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
    if (!each.empty() && each != current && std::ranges::find(kept, each) == kept.end()) kept.push_back(each);
  }
  return kept;
}

std::vector<std::string> passwordsOf(const VaultValue& value) {
  std::vector<std::string> all = value.previous;
  all.push_back(value.main);
  return tidy(all, {});
}

/// A merged login without a password takes that of another, or its latest earlier one.
void takePassword(const VaultItem& from, const VaultValue& value, VaultItem& item, VaultValue& merged) {
  const bool hasOne = item.hasPassword && !merged.main.empty();
  if (hasOne || (!from.hasPassword && value.previous.empty())) return;
  merged.main = from.hasPassword ? value.main : value.previous.front();
  merged.changed = value.changed;
  item.hasPassword = true;
  if (item.kind.login() && item.kind.login()->account.empty() && from.kind.login()) item.kind = from.kind;
}

/// They may have changed since somebody found them to be one.
void checkOne(const std::vector<StoredItem>& others, const StoredItem& target) {
  std::vector<Login> logins = {{&target.item, VaultValue::of(target.value)}};
  for (const StoredItem& each : others) {
    const Login login{&each.item, VaultValue::of(each.value)};
    const auto other = std::ranges::find_if(logins, [&](const Login& its) { return !its.canBe(login); });
    if (other != logins.end()) {
      throw PlimWords::SpokenError(PlimWords::phrase("%@와(과) %@은(는) 비밀번호나 2FA가 달라서 합치지 않았어요",
                                                     other->item->name, each.item.name));
    }
    logins.push_back(login);
  }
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

Groups sameAccount(const std::vector<KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes) {
  return together(items, suffixes, [](const VaultItem& item) { return Base::unlessEmpty(accountKey(item)); });
}

Groups sameSite(const std::vector<KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes) {
  return together(items, suffixes, [](const VaultItem&) { return std::optional(std::string()); });
}

std::string_view hostOf(const PlimCore::WebOrigin& origin) {
  std::string_view host = origin.host;
  if (host.starts_with("www.")) host.remove_prefix(4);
  return host;
}

Groups twins(const std::vector<KeptSecret>& items, const std::map<std::string, std::string>& values,
             const PlimCore::PublicSuffixes& suffixes) {
  std::map<std::string_view, const VaultItem*> byName;
  for (const KeptSecret& each : items) byName.emplace(each.name(), &each.item);
  Groups groups;
  std::set<std::string> placed;
  for (const std::vector<std::string>& names : sameAccount(items, suffixes)) {
    std::vector<std::vector<Login>> found;
    for (const std::string& name : names) {
      const auto value = values.find(name);
      if (placed.contains(name) || value == values.end()) continue;
      const Login login{byName.at(name), VaultValue::of(value->second)};
      const auto its = std::ranges::find_if(found, [&](const std::vector<Login>& group) {
        return std::ranges::all_of(group, [&](const Login& each) { return each.canBe(login); });
      });
      (its == found.end() ? found.emplace_back() : *its).push_back(login);
    }
    for (const std::vector<Login>& group : found) {
      if (group.size() < 2) continue;
      std::vector<std::string> its;
      for (const Login& each : group) its.push_back(each.item->name);
      placed.insert(its.begin(), its.end());
      groups.insert(std::move(its));
    }
  }
  return groups;
}

Groups twins(PlimCore::SecretStore& store, const std::vector<KeptSecret>& items,
             const PlimCore::PublicSuffixes& suffixes) {
  return sameAccount(items, suffixes).empty() ? Groups() : twins(items, store.allValues(), suffixes);
}

bool isOne(const StoredItem& here, const StoredItem& there) {
  if (!here.item.kind.login() || !there.item.kind.login()) return here.item.kind == there.item.kind;
  const Login mine{&here.item, VaultValue::of(here.value)}, its{&there.item, VaultValue::of(there.value)};
  const std::vector<std::string> own = passwordsOf(mine.value), others = passwordsOf(its.value);
  const bool hadOnePassword = std::ranges::find_first_of(own, others) != own.end();
  const std::string account = accountKey(here.item), other = accountKey(there.item);
  if (!account.empty() && !other.empty() && account != other) {
    return hadOnePassword && mine.value.named != its.value.named;
  }
  return !mine.value.hasOtherCodes(its.value) && (hadOnePassword || mine.canBe(its));
}

StoredItem merged(const std::vector<StoredItem>& others, const StoredItem& target, int64_t keep) {
  VaultItem item = target.item;
  VaultValue value = VaultValue::of(target.value);
  std::vector<std::string> inUse, earlier = value.previous;
  for (const StoredItem& other : others) {
    const VaultValue its = VaultValue::of(other.value);
    addNew(item.places, other.item.places, std::equal_to());
    addNew(item.passkeys, other.item.passkeys,
           [](const PlimCore::Passkey& a, const PlimCore::Passkey& b) { return a.credential == b.credential; });
    value.keys.insert(its.keys.begin(), its.keys.end());
    if (!value.oneTime) value.oneTime = its.oneTime;
    takePassword(other.item, its, item, value);
    if (other.item.hasPassword) inUse.push_back(its.main);
    earlier.insert(earlier.end(), its.previous.begin(), its.previous.end());
    item.narrow(other.item);
    item.formerNames.push_back(other.item.name);
    item.formerNames.insert(item.formerNames.end(), other.item.formerNames.begin(), other.item.formerNames.end());
  }
  const size_t most = std::max(size_t(std::max<int64_t>(keep, 0)), tidy(inUse, value.main).size());
  inUse.insert(inUse.end(), earlier.begin(), earlier.end());
  value.previous = tidy(inUse, value.main);
  if (value.previous.size() > most) value.previous.resize(most);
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
    checkOne(others, into);
    const StoredItem whole = merged(others, into, policy.vaultPreviousMax);
    store.keep(VaultValue::of(whole.value).storedWithin(policy.vaultStoredMax, others.size()), whole.item);
    for (const StoredItem& each : others) store.remove(each.item.name);
  });
}

}  // namespace PlimFill::LoginMerge
