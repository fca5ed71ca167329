#pragma once

#include <cstdint>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// Filling forms, and the order and health of the vault.
struct FillPolicy : virtual CorePolicy {
  // The vault.

  int64_t vaultFoldMin = 3;              // least number of like items that are folded into one group
  int64_t vaultSuggestAfter = 8;         // number of items from which suggestions are offered
  int64_t vaultItemsMax = 2000;          // most items in the vault
  int64_t vaultImportFileMax = 8388608;  // largest file (8 MiB) accepted for an import
  double vaultWeakBits = 60.0;           // a password whose estimated strength is below this many bits counts as weak
  double vaultOldAfter = 31536000.0;     // a password unchanged for this long (365 days) counts as old

  bool operator==(const FillPolicy&) const = default;
};

}  // namespace PlimCore
