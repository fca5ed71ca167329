#pragma once

#include <cstdint>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// Where values lie.
struct VaultPolicy : virtual CorePolicy {
  // The vault.

  int64_t vaultWriteTries = 3;       // attempts of one write to the shared vault
  double vaultServerTimeout = 10.0;  // longest time one request to the vault server may take

  bool operator==(const VaultPolicy&) const = default;
};

}  // namespace PlimCore
