#include "PlimMCP/VaultInputService/VaultInputOwners.h"

#include <algorithm>

#include "Base/Random.h"
#include "PlimMCP/Keys/ShelfRoles.h"
#include "PlimMCP/Keys/Tokens.h"

namespace PlimMCP::VaultInputOwners {
namespace {

using AgentKeys::Key;
using Code = VaultInputError::Code;
using PlimCore::AgentDoor;

bool isCreation(const VaultInputGrant& grant, const std::string& storeID) {
  return grant.storeID == storeID && grant.mode == VaultInputGrant::Mode::create &&
         grant.item.kind == VaultInputScope::Kind::value;
}

bool mayAskFor(const Key& key, const VaultInputScope& scope, const std::string& storeID, AgentDoor door) {
  if (!Base::isUUID(key.vaultInputRevision.value_or("")) || !lets(scope.agents, door)) return false;
  const ShelfRoles roles = ShelfRoles::declared(key);
  if (!roles.lets(key.id, scope.name, scope.collections)) return false;
  return std::ranges::any_of(roles.grants(key.id), [&](const VaultInputGrant& grant) {
    return isCreation(grant, storeID) && grant.item == scope;
  });
}

/// The only key of that id; two are a damaged book.
const Key& onlyKey(const std::vector<Key>& all, const std::string& id) {
  if (std::ranges::count(all, id, &Key::id) != 1) throw VaultInputError(Code::notAuthorized);
  return *std::ranges::find(all, id, &Key::id);
}

}  // namespace

std::string id(const Key& key, AgentDoor door) {
  const Base::JSON parts = Base::JSON::Array{"plim.vault-input.owner.v1", key.id, key.hash, Base::textOf(door)};
  return tokenHash(parts.encoded({.escapeSlash = true}));
}

void check(const Key& key, const VaultInputScope* scope, const std::string& storeID, AgentDoor door) {
  const bool may = scope ? mayAskFor(key, *scope, storeID, door)
                         : std::ranges::any_of(key.vaultInput, [&](const VaultInputGrant& grant) {
                             return isCreation(grant, storeID) && mayAskFor(key, grant.item, storeID, door);
                           });
  if (!may) throw VaultInputError(Code::notAuthorized);
}

std::string of(const KeyBook& keys, const Caller& caller, const std::string& storeID, AgentDoor door) {
  if (caller.way != Caller::Way::agentKey || !caller.keyID || !caller.keyBinding || !caller.roles) {
    throw VaultInputError(Code::notAuthorized);
  }
  std::string owner;
  keys.store().withKeys([&](const std::vector<Key>& all) {
    const Key& key = onlyKey(all, *caller.keyID);
    if (key.hash != *caller.keyBinding) throw VaultInputError(Code::notAuthorized);
    if (ShelfRoles::declared(key).reach(key.id) != caller.roles->reach(caller.subject)) {
      throw VaultInputError(Code::scopeChanged);
    }
    check(key, nullptr, storeID, door);
    owner = id(key, door);
  });
  return owner;
}

void withKey(const KeyBook& keys, const std::string& owner, const VaultInputScope* scope, const std::string& storeID,
             const Key* approved, const std::function<void(const Key&)>& body) {
  keys.store().withKeys([&](const std::vector<Key>& all) {
    const Key* found = nullptr;
    AgentDoor at = AgentDoor::local;
    for (const Key& key : all) {
      for (const auto& [door, text] : textsOf(AgentDoor())) {
        if (id(key, door) != owner) continue;
        if (found) throw VaultInputError(Code::notAuthorized);
        found = &key;
        at = door;
      }
    }
    if (!found) throw VaultInputError(Code::notAuthorized);
    onlyKey(all, found->id);
    if (approved && *approved != *found) throw VaultInputError(Code::scopeChanged);
    check(*found, scope, storeID, at);
    body(*found);
  });
}

}  // namespace PlimMCP::VaultInputOwners
