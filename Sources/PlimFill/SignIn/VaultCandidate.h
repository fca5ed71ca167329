#pragma once

#include <vector>

#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultMatch.h"

namespace PlimFill {

/// A login that can be offered where a sign-in happens.
struct VaultCandidate {
  PlimCore::KeptSecret kept;
  PlimCore::VaultMatch::Fit fit;
  bool operator==(const VaultCandidate&) const = default;
};

/// The logins that fit the place, the best first. Whether they have a password, and who may use them, is not asked.
std::vector<VaultCandidate> logins(const PlimCore::SignInPlace& at, const std::vector<PlimCore::KeptSecret>& items,
                                   const PlimCore::PublicSuffixes& suffixes);
/// The better fit, then the one for pages like this one, then the one kept later, then the name.
bool isBefore(const VaultCandidate& a, const VaultCandidate& b);

}  // namespace PlimFill
