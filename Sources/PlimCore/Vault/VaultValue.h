#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace PlimCore {

struct VaultItem;

/// What lies under an item's name. A value with nothing but `main` is stored as the bare text, which any store and
/// older data can read; a richer one behind a mark, as JSON.
struct VaultValue {
  std::string main;  ///< the value; for a login its password
  std::optional<std::string> oneTime;
  std::vector<std::string> previous;        ///< earlier passwords, newest first
  std::optional<double> changed;            ///< when the password last changed, in seconds since 1970
  std::map<std::string, std::string> keys;  ///< private keys of passkeys by credential id, both as bytes
  std::optional<double> named = {};         ///< when the login's account last changed, in the same seconds

  /// Never fails: what is no readable envelope is a bare value.
  static VaultValue of(std::string_view stored);
  std::string stored() const;
  /// The same with at most so many characters, as far as the oldest earlier passwords can go for it; the first
  /// `staying` never go.
  std::string storedWithin(int64_t most, size_t staying = 0) const;
  /// After a new password, with at most `keep` earlier ones. The same password changes nothing.
  VaultValue changing(const std::string& password, int64_t keep, double at) const;
  /// The private key of one of the item's passkeys, by the passkey's id.
  std::optional<std::string> keyOf(const VaultItem& item, const std::string& credential) const;

  /// Both have a seed of one-time codes, and not the same: they are of two accounts.
  bool hasOtherCodes(const VaultValue& than) const;

  bool operator==(const VaultValue&) const = default;
};

}  // namespace PlimCore
