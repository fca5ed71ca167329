#pragma once

#include <string>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultHealth.h"
#include "PlimFill/Health/BreachCheck.h"
#include "PlimFill/Health/TwoFactorSites.h"

namespace PlimCore {
struct FillPolicy;
}

namespace PlimFill {

/// The check of the vault's passwords. What it finds names items, never a value.
namespace VaultHealth {

/// What is looked at besides the items.
struct Against {
  std::map<std::string, int64_t> breached = {};  ///< leaked passwords with their counts
  const TwoFactorSites* twoFactor = nullptr;     ///< missing when it is not known which sites offer codes
  double at = 0;                                 ///< seconds since 1970
  const PlimCore::FillPolicy& policy;
};

/// Looks through a store; leaks are looked up when `breaches` is given. Throws the store's errors.
PlimCore::VaultHealthReport report(PlimCore::SecretStore& store, BreachRange* breaches, Against against);
std::vector<PlimCore::VaultHealthItem> check(const std::vector<PlimCore::KeptSecret>& items,
                                             const std::map<std::string, std::string>& values, const Against& against);
/// Only passwords of logins, and values for web sites, are looked at.
bool checks(const PlimCore::VaultItem& item);
/// A leaked password first, then a refused one, then by how much there is.
int rank(const PlimCore::VaultHealthItem& item);

}  // namespace VaultHealth

}  // namespace PlimFill
