#pragma once

#include <vector>

#include "PlimCore/Vault/SecretStore.h"

/// What the programs of this desktop may suggest without asking the vault: sites and accounts, never a secret. A list
/// in plim's folder, kept only while the person has turned filling on.
namespace plim_host::CredentialIDs {

bool enabled();
/// Throws what kept it from being saved.
void turnOn();

/// These too throw when the list cannot be written. Turned off, they do nothing.
void replace(const std::vector<PlimCore::KeptSecret>& kept);
void clear();

}  // namespace plim_host::CredentialIDs
