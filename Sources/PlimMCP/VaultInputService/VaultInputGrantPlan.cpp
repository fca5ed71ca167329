#include "PlimMCP/VaultInputService/VaultInputGrantPlan.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace PlimMCP::VaultInputGrantPlan {
namespace {

using AgentKeys::Key;

const Key& one(const std::string& id, const std::vector<Key>& keys) {
  const Key* found = nullptr;
  std::vector<std::string> ids;
  for (const Key& key : keys) {
    if (key.id != id) continue;
    found = &key;
    ids.push_back(key.id);
  }
  if (!found) throw Refusal("No agent key is called \"" + id + "\". plim-host agent-keys lists them.");
  if (ids.size() > 1) throw Refusal("More than one key matches; give the id: " + Base::joined(ids, ", ") + ".");
  return *found;
}

Plan planned(std::vector<Key> keys, const Key& key, std::vector<VaultInputGrant> grants, const VaultInputGrant& grant) {
  Plan plan{std::move(keys), key.settingVaultInput(std::move(grants)), grant};
  std::ranges::replace_if(
      plan.keys, [&](const Key& each) { return each.id == plan.key.id; }, plan.key);
  return plan;
}

}  // namespace

VaultInputGrant grant(const std::string& storeID, const std::string& name, const std::vector<std::string>& shelves,
                      const std::string& agents) {
  const Base::JSON item = {{"name", name},
                           {"kind", "value"},
                           {"collections", Base::toJSON(shelves)},
                           {"places", Base::JSON::Array()},
                           {"agents", agents}};
  try {
    return Base::fromJSON<VaultInputGrant>({{"v", 1}, {"store_id", storeID}, {"mode", "create"}, {"item", item}});
  } catch (const Base::JSONError&) {
    throw Refusal("The item is not a valid name, shelf or agents setting (agents is all or local).");
  }
}

Plan adding(const VaultInputGrant& grant, const std::string& keyID, const std::vector<Key>& keys) {
  const Key& key = one(keyID, keys);
  if (!ShelfRoles::declared(key).lets(key.id, grant.item.name, grant.item.collections)) {
    throw Refusal(
        "This key's reach does not let that item in (its name or one of the shelves must be in the key's reach). A "
        "grant never widens a key's reach.");
  }
  std::vector<VaultInputGrant> grants = key.vaultInput;
  if (std::ranges::find(grants, grant) != grants.end()) {
    throw Refusal("This key already has that declaration. Nothing changed.");
  }
  grants.push_back(grant);
  return planned(keys, key, std::move(grants), grant);
}

Plan removing(const std::string& name, const std::string& storeID, const std::string& keyID,
              const std::vector<Key>& keys) {
  const Key& key = one(keyID, keys);
  const auto isIt = [&](const VaultInputGrant& each) { return each.storeID == storeID && each.item.name == name; };
  std::vector<VaultInputGrant> grants = key.vaultInput;
  const auto first = std::ranges::find_if(grants, isIt);
  if (first == grants.end()) throw Refusal("This key has no such declaration. Nothing changed.");
  const VaultInputGrant removed = *first;
  std::erase_if(grants, isIt);
  return planned(keys, key, std::move(grants), removed);
}

std::string summary(const VaultInputGrant& grant, const Key& key) {
  const VaultInputScope& item = grant.item;
  const std::string shelves = item.collections.empty() ? "no shelf" : "shelf " + Base::joined(item.collections, ", ");
  return "Agent " + key.agent + " (key " + key.id + ") may ask you to type a new secret named " + item.name +
         " on your phone, kept only in the separate input vault (" + shelves +
         ", agents: " + std::string(Base::textOf(item.agents)) + "). It never sees the value.";
}

}  // namespace PlimMCP::VaultInputGrantPlan
