#pragma once

#include <optional>
#include <string>

#include "PlimCore/Vault/OneTimeSecret.h"

namespace PlimVault {

/// One-time codes by this machine's clock.
const PlimCore::OneTimeCodes& codesOnThisDevice();

/// The present code of a seed as the vault keeps it; missing when the seed does not read.
std::optional<std::string> codeNow(const std::string& seed);

}  // namespace PlimVault
