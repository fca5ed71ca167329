#pragma once

#include <string>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"

namespace PlimFill {

/// A passkey with the item that holds it.
struct KeptPasskey {
  PlimCore::KeptSecret kept;
  PlimCore::Passkey passkey;

  const std::string& name() const { return kept.name(); }
  bool operator==(const KeptPasskey&) const = default;
};

/// All that the items hold, in their order.
std::vector<KeptPasskey> passkeysOf(const std::vector<PlimCore::KeptSecret>& items);

}  // namespace PlimFill
