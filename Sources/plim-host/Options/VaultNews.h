#pragma once

#include <vector>

#include "PlimCore/Vault/VaultHealth.h"
#include "plim-host/Loop/Event.h"

/// What the host does with news of the vault.
namespace plim_host {

/// It opened or locked.
Event vaultLockChanged(bool open);
/// Other devices let these into the shared vault.
Event vaultJoined(std::vector<std::string> names);

/// The vault's passwords are to be looked through, as soon as it is open.
Event vaultCheckDue();
/// That was done.
Event vaultChecked(PlimCore::VaultHealthReport report);

/// The other items for the same account as an item of the report.
std::vector<std::string> twinsOf(const PlimCore::VaultHealthItem& item);

}  // namespace plim_host
