#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace PlimCore {

struct CorePolicy;
struct VaultValue;
class SecretStore;

/// A password, or value, that an item had before. A site may have refused the one that took its place.
struct EarlierPassword {
  std::string id;          ///< good while the item's passwords stay as they are
  int64_t characters = 0;  ///< in it
  bool operator==(const EarlierPassword&) const = default;
};
using EarlierPasswords = std::vector<EarlierPassword>;  // the newest first

EarlierPasswords earlierPasswords(const VaultValue& value);
/// Those of the items that have any, by name.
std::map<std::string, EarlierPasswords> earlierPasswords(SecretStore& store);

// Both keep the present password among the earlier ones, at that time in seconds since 1970, and throw SecretUnknown
// for an item without a value.

/// Puts the password before the present one back, and the next time the one before that. False when there is none.
bool stepBack(SecretStore& store, const std::string& name, double at);
/// Puts one of the earlier passwords back. False when the item's passwords changed since the id was given.
bool putBack(SecretStore& store, const std::string& name, const std::string& id, const CorePolicy& policy, double at);

}  // namespace PlimCore
