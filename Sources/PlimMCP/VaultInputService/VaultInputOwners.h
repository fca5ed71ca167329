#pragma once

#include <functional>
#include <string>

#include "PlimMCP/Keys/KeyBook.h"

/// Who may have the person type a secret: an agent key at one door. Its requests belong to it alone. All throw
/// VaultInputError, and those that take the book also the errors of its file.
namespace PlimMCP::VaultInputOwners {

/// Stays the same for as long as the key is the same, whatever it may reach.
std::string id(const AgentKeys::Key& key, PlimCore::AgentDoor door);

/// The key may ask for that secret, or for any when none is named.
void check(const AgentKeys::Key& key, const VaultInputScope* scope, const std::string& storeID,
           PlimCore::AgentDoor door);

/// The id of a caller whose key still is what it was when they came in.
std::string of(const KeyBook& keys, const Caller& caller, const std::string& storeID, PlimCore::AgentDoor door);

/// Runs the body on the owner's key while no key can change. `approved`: the key has to be exactly that still.
void withKey(const KeyBook& keys, const std::string& owner, const VaultInputScope* scope, const std::string& storeID,
             const AgentKeys::Key* approved, const std::function<void(const AgentKeys::Key&)>& body);

}  // namespace PlimMCP::VaultInputOwners
