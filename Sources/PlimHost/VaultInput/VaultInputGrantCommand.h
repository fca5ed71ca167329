#pragma once

#include <string>
#include <vector>

#include "PlimHost/VaultInput/VaultInputCommand.h"

/// Which agent keys may have the person type which secrets into the separate vault.
namespace plim_host::VaultInputGrantCommand {

/// The words begin with "grants", "grant" or "revoke". Throws what the person reads, and the errors of the key file.
void run(const std::vector<std::string>& arguments, const std::string& storeID,
         const VaultInputCommand::Terminal& terminal);

}  // namespace plim_host::VaultInputGrantCommand
