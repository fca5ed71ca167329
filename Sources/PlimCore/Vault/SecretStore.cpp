#include "PlimCore/Vault/SecretStore.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Settings/CorePolicy.h"
#include "PlimCore/Vault/VaultShelf.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

using Refusal = TypedItem::Refusal;

/// Gives the items of those names the collections that `next` makes of theirs.
template <class Next>
void reshelve(SecretStore& store, const std::vector<std::string>& names, Next next) {
  store.asOne([&](SecretStore& store) {
    const std::vector<KeptSecret> items = store.items();
    for (const std::string& name : names) {
      if (!current(items, name)) throw SecretUnknown(SecretRef{SecretRef::Kind::named, name});
    }
    for (const KeptSecret& each : items) {
      if (std::ranges::find(names, each.name()) == names.end()) continue;
      VaultItem item = each.item;
      item.collections = VaultItem::collectionNames(next(item.collections));
      if (item.collections != each.item.collections) store.describe(item);
    }
  });
}

}  // namespace

BASE_FIELDS(KeptSecret) {
  field("item", it.item);
  field("kept", it.kept);
}

KeptSecret KeptSecret::value(std::string name, std::optional<Base::Date> kept) {
  KeptSecret secret;
  secret.item.name = std::move(name);
  secret.kept = kept;
  return secret;
}

const KeptSecret* current(const std::vector<KeptSecret>& items, std::string_view name) {
  auto found = std::ranges::find(items, name, &KeptSecret::name);
  return found == items.end() ? nullptr : &*found;
}

const KeptSecret* named(const std::vector<KeptSecret>& items, std::string_view name) {
  if (const KeptSecret* found = current(items, name)) return found;
  const KeptSecret* once = nullptr;
  for (const KeptSecret& each : items) {
    if (std::ranges::find(each.item.formerNames, name) == each.item.formerNames.end()) continue;
    if (once) return nullptr;
    once = &each;
  }
  return once;
}

SecretNameTaken::SecretNameTaken(std::string name)
    : std::runtime_error("the name " + name + " is taken"), name(std::move(name)) {}

void SecretStore::keepAll(const std::vector<StoredItem>& items) {
  if (!items.empty()) doAsOne([&](Writing& it) { it.doKeep(items); });
}

void SecretStore::describe(const VaultItem& item) {
  doAsOne([&](Writing& it) { it.doDescribe(item); });
}

void SecretStore::rename(const std::string& old, const VaultItem& item) {
  doAsOne([&](Writing& it) { it.doRename(old, item); });
}

void SecretStore::remove(const std::string& name) {
  doAsOne([&](Writing& it) { it.doRemove(name); });
}

void SecretStore::Writing::doAsOne(const Steps& steps) {
  std::lock_guard hold(changing_);
  steps(*this);
}

std::map<std::string, std::string> SecretStore::allValues() {
  std::map<std::string, std::string> values;
  for (const KeptSecret& each : items()) {
    if (auto its = value(each.name())) values[each.name()] = std::move(*its);
  }
  return values;
}

std::vector<StoredItem> storedItems(SecretStore& store) {
  std::map<std::string, std::string> values = store.allValues();
  std::vector<StoredItem> stored;
  for (KeptSecret& each : store.items()) {
    const auto its = values.find(each.name());
    if (its != values.end()) stored.push_back({std::move(its->second), std::move(each.item)});
  }
  return stored;
}

void keepValue(SecretStore& store, const std::string& value, const std::string& name,
               const std::optional<std::string>& collection) {
  store.asOne([&](SecretStore& store) {
    const std::vector<KeptSecret> items = store.items();
    VaultItem item;
    item.name = name;
    if (const KeptSecret* existing = current(items, name)) {
      item.agents = existing->item.agents;
      item.hold = existing->item.hold;
      item.collections = existing->item.collections;
      if (collection) item.setCollection(collection);
    } else {
      item.setCollection(collection ? collection : VaultShelf::home(name, items));
    }
    store.keep(value, item);
  });
}

std::optional<Refusal> setPlain(SecretStore& store, const std::string& name, bool plain) {
  return store.asOne([&](SecretStore& store) -> std::optional<Refusal> {
    const std::vector<KeptSecret> items = store.items();
    const KeptSecret* found = current(items, name);
    if (!found) return Refusal{Refusal::Kind::missing, name};
    if (!found->item.kind.isValue()) return Refusal{Refusal::Kind::noValue, name};
    VaultItem item = found->item;
    item.plain = plain;
    try {
      store.describe(item);
    } catch (const SecretUnknown&) {
      return Refusal{Refusal::Kind::missing, name};
    }
    return std::nullopt;
  });
}

void regroup(SecretStore& store, const std::vector<std::string>& names, const std::vector<std::string>& adding,
             const std::vector<std::string>& leaving) {
  const std::vector<std::string> left = VaultItem::collectionNames(leaving);
  reshelve(store, names, [&](std::vector<std::string> collections) {
    std::erase_if(collections, [&](const std::string& its) { return std::ranges::find(left, its) != left.end(); });
    collections.insert(collections.end(), adding.begin(), adding.end());
    return collections;
  });
}

void shelve(SecretStore& store, const std::vector<std::string>& names, const std::optional<std::string>& collection) {
  reshelve(store, names, [&](const std::vector<std::string>&) {
    return collection ? std::vector{*collection} : std::vector<std::string>();
  });
}

std::optional<Refusal> rename(SecretStore& store, const std::string& old, const std::string& name) {
  return store.asOne([&](SecretStore& store) -> std::optional<Refusal> {
    if (name == old) return std::nullopt;
    if (!SecretRef::isName(name)) return Refusal{Refusal::Kind::badName, {}};
    const std::vector<KeptSecret> items = store.items();
    const KeptSecret* found = current(items, old);
    if (!found) return Refusal{Refusal::Kind::missing, old};
    if (current(items, name)) return Refusal{Refusal::Kind::taken, name};
    VaultItem item = found->item;
    std::erase_if(item.formerNames, [&](const std::string& each) { return each == old || each == name; });
    item.formerNames.push_back(old);
    item.name = name;
    try {
      store.rename(old, item);
    } catch (const SecretNameTaken&) {
      return Refusal{Refusal::Kind::taken, name};
    } catch (const SecretUnknown&) {
      return Refusal{Refusal::Kind::missing, old};
    }
    return std::nullopt;
  });
}

void change(SecretStore& store, VaultItem item, const std::optional<std::string>& password,
            const std::optional<std::string>& oneTime, const CorePolicy& policy, double at) {
  store.asOne([&](SecretStore& store) {
    std::optional<std::string> stored = store.value(item.name);
    if (!stored) throw SecretUnknown(SecretRef{SecretRef::Kind::named, item.name});
    VaultValue value = VaultValue::of(*stored);
    if (password) value = value.changing(*password, policy.vaultPreviousMax, at);
    if (oneTime) value.oneTime = oneTime->empty() ? std::nullopt : oneTime;
    const std::vector<KeptSecret> items = store.items();
    const KeptSecret* kept = current(items, item.name);
    if (kept && kept->item.kind != item.kind) value.named = at;
    item.hasOneTime = value.oneTime.has_value();
    if (password) {
      item.refused.reset();
      item.hasPassword = !password->empty();
    }
    store.keep(value.storedWithin(policy.vaultStoredMax), item);
  });
}

}  // namespace PlimCore
