#pragma once

#include "PlimHost/VaultInput/VaultInputCommand.h"

namespace PlimVault {
class KeychainStore;
}

namespace plim_host::VaultInputCopies {

/// Takes out of the separate vault what another keychain of the person keeps just so, when the owner confirms. The
/// others are only read. Throws the store's errors and NotOwner.
void remove(PlimVault::KeychainStore& input, const VaultInputCommand::Terminal& terminal);

}  // namespace plim_host::VaultInputCopies
