#include "PlimFill/Passkeys/PasskeyHome.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Passkeys/PasskeyAuthenticator.h"
#include "PlimFill/SignIn/LoginMerge.h"

namespace PlimFill::PasskeyHome {
namespace {

using PlimCore::KeptSecret;
using PlimCore::Passkey;
using PlimCore::StoredItem;
using PlimCore::VaultAgents;
using PlimCore::VaultItem;
using PlimCore::VaultValue;

auto with(const std::string& credential) {
  return [&credential](const Passkey& each) { return each.credential.bytes == credential; };
}

bool holds(const VaultItem& item, const std::string& credential) {
  return std::ranges::any_of(item.passkeys, with(credential));
}

/// The second one lets in agents that the first does not.
bool opensFurther(VaultAgents own, VaultAgents home) {
  using PlimCore::AgentDoor;
  const auto gains = [&](AgentDoor door) { return PlimCore::lets(home, door) && !PlimCore::lets(own, door); };
  return gains(AgentDoor::local) || gains(AgentDoor::remote);
}

Items itemsOf(const std::vector<KeptSecret>& kept) {
  Items items;
  for (const KeptSecret& each : kept) items.push_back(each.item);
  return items;
}

PlimCore::SecretUnknown unknown(const std::string& name) {
  return PlimCore::SecretUnknown({PlimCore::SecretRef::Kind::named, name});
}

StoredItem stored(PlimCore::SecretStore& store, const VaultItem& item) {
  std::optional<std::string> value = store.value(item.name);
  if (!value) throw unknown(item.name);
  return {*std::move(value), item};
}

/// Moves a passkey that is an item of its own; false when it has to stay.
bool moved(PlimCore::SecretStore& store, const VaultItem& item, const Items& all) {
  const Passkey* passkey = item.kind.passkey();
  if (!passkey) return false;
  const VaultItem* home = login(*passkey, all, true, PlimCore::PublicSuffixes::standard());
  if (home && opensFurther(item.agents, home->agents)) return false;
  const std::optional<std::string> value = store.value(item.name);
  const auto key = value ? VaultValue::of(*value).keyOf(item, passkey->credential.bytes) : std::nullopt;
  if (!key) return false;
  keep(store, *passkey, *key, item.agents);
  store.remove(item.name);
  return true;
}

}  // namespace

const VaultItem* login(const Passkey& passkey, const Items& items, bool alone,
                       const PlimCore::PublicSuffixes& suffixes) {
  for (const VaultItem& each : items) {
    if (each.kind.login() && holds(each, passkey.credential.bytes)) return &each;
  }
  const std::string domain = suffixes.registrable(passkey.site), user = Base::lower(passkey.user);
  std::vector<const VaultItem*> there;
  for (const VaultItem& each : items) {
    const bool isIts = each.kind.login() && Base::lower(each.kind.login()->account) == user;
    if (!each.kind.login() || !(isIts || alone) || !isOn(each, domain, suffixes)) continue;
    if (isIts) return &each;
    there.push_back(&each);
  }
  return alone && there.size() == 1 ? there.front() : nullptr;
}

bool isOn(const VaultItem& item, const std::string& domain, const PlimCore::PublicSuffixes& suffixes) {
  return std::ranges::any_of(item.places, [&](const PlimCore::VaultPlace& place) {
    return place.site() && suffixes.registrable(place.site()->origin.host) == domain;
  });
}

StoredItem holding(const Passkey& passkey, const std::string& key, const std::optional<StoredItem>& home,
                   const std::string& name, VaultAgents agents) {
  VaultItem item;
  VaultValue value;
  if (home) {
    item = home->item;
    value = VaultValue::of(home->value);
  } else {
    item.name = name;
    item.kind = PlimCore::VaultKind::login(passkey.user);
    if (auto origin = PlimCore::WebOrigin::of(passkey.site)) {
      item.places = {PlimCore::VaultPlace::site(*std::move(origin), PlimCore::VaultSite::Match::site)};
    }
    item.agents = agents;
    item.hasPassword = false;
  }
  if (!holds(item, passkey.credential.bytes)) item.passkeys.push_back(passkey);
  value.keys[passkey.credential.bytes] = key;
  return {value.stored(), std::move(item)};
}

std::map<std::string, std::string> strays(const Items& items, const PlimCore::PublicSuffixes& suffixes) {
  std::map<std::string, std::string> strays;
  for (const VaultItem& stray : items) {
    if (!stray.kind.login() || stray.hasPassword || stray.hasOneTime || stray.passkeys.empty()) continue;
    std::set<std::string> domains;
    for (const Passkey& each : stray.passkeys) domains.insert(suffixes.registrable(each.site));
    std::vector<const VaultItem*> homes;
    for (const VaultItem& each : items) {
      const bool isThere =
          std::ranges::any_of(domains, [&](const std::string& domain) { return isOn(each, domain, suffixes); });
      if (each.kind.login() && each.hasPassword && each.name != stray.name && isThere) homes.push_back(&each);
    }
    if (homes.size() == 1 && !opensFurther(stray.agents, homes[0]->agents)) strays[stray.name] = homes[0]->name;
  }
  return strays;
}

std::optional<std::string> home(PlimCore::SecretStore& store, const std::string& site, const std::string& user) {
  const Items items = itemsOf(store.items());
  const VaultItem* found = login({site, user, {}, {}}, items, true, PlimCore::PublicSuffixes::standard());
  return found ? std::optional(found->name) : std::nullopt;
}

std::string keep(PlimCore::SecretStore& store, const Passkey& passkey, const std::string& key, VaultAgents agents) {
  return store.asOne([&](PlimCore::SecretStore& store) {
    const Items items = itemsOf(store.items());
    const VaultItem* found = login(passkey, items, true, PlimCore::PublicSuffixes::standard());
    std::set<std::string> names;
    for (const VaultItem& each : items) names.insert(each.name);
    const std::optional<StoredItem> home = found ? std::optional(stored(store, *found)) : std::nullopt;
    const std::string name = home ? "" : PasskeyAuthenticator::itemName(passkey.site, names);
    const StoredItem held = holding(passkey, key, home, name, agents);
    store.keep(held.value, held.item);
    return held.item.name;
  });
}

void remove(PlimCore::SecretStore& store, const std::string& credential, const std::string& name) {
  store.asOne([&](PlimCore::SecretStore& store) {
    const std::vector<KeptSecret> items = store.items();
    const KeptSecret* found = PlimCore::current(items, name);
    if (!found || !holds(found->item, credential)) throw unknown(name);
    StoredItem held = stored(store, found->item);
    VaultValue value = VaultValue::of(held.value);
    std::erase_if(held.item.passkeys, with(credential));
    value.keys.erase(credential);
    if (held.item.passkeys.empty() && !held.item.hasPassword && !held.item.hasOneTime) return store.remove(name);
    store.keep(value.stored(), held.item);
  });
}

int fold(PlimCore::SecretStore& store, const PlimCore::FillPolicy& policy) {
  return store.asOne([&](PlimCore::SecretStore& store) {
    int count = 0;
    for (const VaultItem& each : itemsOf(store.items())) {
      if (each.kind.passkey()) count += moved(store, each, itemsOf(store.items()));
    }
    const std::vector<VaultItem> items = itemsOf(store.items());
    // The rules for sites take some milliseconds to read, and hardly any vault has strays.
    if (std::ranges::all_of(items, &VaultItem::hasPassword)) return count;
    for (const auto& [stray, home] : strays(items, PlimCore::PublicSuffixes::standard())) {
      LoginMerge::merge(store, {stray}, home, policy);
      count++;
    }
    return count;
  });
}

}  // namespace PlimFill::PasskeyHome
