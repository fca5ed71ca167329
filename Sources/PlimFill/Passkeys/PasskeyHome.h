#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {
class PublicSuffixes;
struct FillPolicy;
}  // namespace PlimCore

/// A passkey lies with the login of the same account, else in an item of its own until there is one.
namespace PlimFill::PasskeyHome {

using Items = std::vector<PlimCore::VaultItem>;

/// The login that the passkey belongs to. With `alone` a site's only login is it, whatever its account.
const PlimCore::VaultItem* login(const PlimCore::Passkey& passkey, const Items& items, bool alone,
                                 const PlimCore::PublicSuffixes& suffixes);
/// Whether the item has a place on that registrable domain.
bool isOn(const PlimCore::VaultItem& item, const std::string& domain, const PlimCore::PublicSuffixes& suffixes);
/// The home with the passkey in it; without one a new login of that name for those agents.
PlimCore::StoredItem holding(const PlimCore::Passkey& passkey, const std::string& key,
                             const std::optional<PlimCore::StoredItem>& home, const std::string& name,
                             PlimCore::VaultAgents agents);
/// Logins that hold nothing but passkeys, each with the name of the only login that they can belong to.
std::map<std::string, std::string> strays(const Items& items, const PlimCore::PublicSuffixes& suffixes);

// In a store. What throws throws SecretUnknown and the store's errors.

/// The name of the login to which a new passkey would go; missing when it would get an item of its own.
std::optional<std::string> home(PlimCore::SecretStore& store, const std::string& site, const std::string& user);
/// Keeps a passkey and returns the name of the item that holds it.
std::string keep(PlimCore::SecretStore& store, const PlimCore::Passkey& passkey, const std::string& key,
                 PlimCore::VaultAgents agents = PlimCore::VaultAgents::all);
/// The item goes with its last passkey when it holds nothing else.
void remove(PlimCore::SecretStore& store, const std::string& credential, const std::string& name);
/// Moves passkeys that lie alone to their logins, where that lets no further agents use them; how many were moved.
int fold(PlimCore::SecretStore& store, const PlimCore::FillPolicy& policy);

}  // namespace PlimFill::PasskeyHome
