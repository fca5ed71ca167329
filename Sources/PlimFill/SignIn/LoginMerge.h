#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {
class PublicSuffixes;
struct FillPolicy;
}  // namespace PlimCore

/// Logins that are kept twice, and how one is made of them.
namespace PlimFill::LoginMerge {

/// Names of logins that have something in common: two or more, in order. A login can be in several groups.
using Groups = std::set<std::vector<std::string>>;

/// Logins with the same account at the same site or app.
Groups sameAccount(const std::vector<PlimCore::KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes);
/// Logins at the same site or app, whatever their account.
Groups sameSite(const std::vector<PlimCore::KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes);

/// The host by which logins are told apart: with "www." or without it is the same one.
std::string_view hostOf(const PlimCore::WebOrigin& origin);
/// Logins of the same account that can be made one without a loss, each in one group at most. Two with different 2FA
/// secrets are of two accounts, and two with different passwords as well, unless both are used on one host: a site's
/// hosts may be services of their own. `values` are the kept ones by their names.
Groups twins(const std::vector<PlimCore::KeptSecret>& items, const std::map<std::string, std::string>& values,
             const PlimCore::PublicSuffixes& suffixes);
/// The same of a store that holds these items. It reads values only where logins have an account in common.
Groups twins(PlimCore::SecretStore& store, const std::vector<PlimCore::KeptSecret>& items,
             const PlimCore::PublicSuffixes& suffixes);

/// Whether two logins of one name, which were kept in two places, are the same one: it had one password on both sides,
/// or has one account and host there. The account may have changed on one side since.
bool isOne(const PlimCore::StoredItem& here, const PlimCore::StoredItem& there);

/// The target with all that the others hold, and at most `keep` earlier passwords, or as many as were in use. Agents
/// get it only as far as they got each of them.
PlimCore::StoredItem merged(const std::vector<PlimCore::StoredItem>& others, const PlimCore::StoredItem& target,
                            int64_t keep);

// In a store. Both throw SecretUnknown, before anything changes, for a name that is no login there.

/// Gives a login one more place.
void add(PlimCore::SecretStore& store, const PlimCore::VaultPlace& place, const std::string& name);
/// Merges logins into another one and removes them. Throws SpokenError, before anything changes, when two of them are
/// not one login by now.
void merge(PlimCore::SecretStore& store, const std::vector<std::string>& names, const std::string& target,
           const PlimCore::FillPolicy& policy);

}  // namespace PlimFill::LoginMerge
