#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimCore/Vault/SecretStore.h"

namespace plim_host {

struct Described {
  PlimCore::VaultItem before, now;
};

/// Changes what an item says of itself, on the item as it is by then. Missing when it is gone. Throws the store's
/// errors.
std::optional<Described> describeAnew(PlimCore::SecretStore& vault, const std::string& name,
                                      const std::function<void(PlimCore::VaultItem&)>& change);

}  // namespace plim_host
