#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {
class PublicSuffixes;
struct FillPolicy;
}  // namespace PlimCore

/// Logins that are kept twice, and how one is made of them.
namespace PlimFill::LoginMerge {

/// The names of a login's twins, in order, under its own; only of those that have any.
using Twins = std::map<std::string, std::vector<std::string>>;

/// Logins with the same account at the same site or app.
Twins sameAccount(const std::vector<PlimCore::KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes);
/// Logins at the same site or app, whatever their account.
Twins sameSite(const std::vector<PlimCore::KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes);

/// The target with all that the others hold, and at most `keep` earlier passwords. Agents get it only as far as they
/// got each of them.
PlimCore::StoredItem merged(const std::vector<PlimCore::StoredItem>& others, const PlimCore::StoredItem& target,
                            int64_t keep);

// In a store. Both throw SecretUnknown, before anything changes, for a name that is no login there.

/// Gives a login one more place.
void add(PlimCore::SecretStore& store, const PlimCore::VaultPlace& place, const std::string& name);
/// Merges logins into another one and removes them.
void merge(PlimCore::SecretStore& store, const std::vector<std::string>& names, const std::string& target,
           const PlimCore::FillPolicy& policy);

}  // namespace PlimFill::LoginMerge
