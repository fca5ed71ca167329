#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "PlimCore/Vault/VaultItem.h"

namespace PlimCore {

struct CorePolicy;
class SecretStore;

/// Passwords that the vault makes, so that nobody has to see them.
namespace PasswordMaker {

/// Of `length` characters, with a small letter, a capital, a digit and, when wanted, a symbol among them, for which a
/// shorter one is prolonged. `random` gives evenly spread numbers, for a real password Base::randomNumber.
std::string make(int64_t length, bool symbols, const std::function<uint64_t()>& random);

}  // namespace PasswordMaker

/// A new password and what it is for.
struct MadePassword {
  std::string password;
  std::string name;                       ///< of the vault item
  std::optional<std::string> account;     ///< makes the item a login
  std::optional<VaultSite> site;          ///< one more place for it
  std::optional<std::string> collection;  ///< a blank one takes the item out of all
};

/// Keeps a made password at that time in seconds since 1970: as a new item, or in place of the value of an item of that
/// name, which then counts as a secret.
void keepMade(SecretStore& store, const MadePassword& made, const CorePolicy& policy, double at);

}  // namespace PlimCore
