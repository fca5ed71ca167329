#include "PlimHost/Vault/DescribeAnew.h"

namespace plim_host {

std::optional<Described> describeAnew(PlimCore::SecretStore& vault, const std::string& name,
                                      const std::function<void(PlimCore::VaultItem&)>& change) {
  return vault.asOne([&](PlimCore::SecretStore& store) -> std::optional<Described> {
    const std::vector<PlimCore::KeptSecret> items = store.items();
    const PlimCore::KeptSecret* kept = PlimCore::current(items, name);
    if (!kept) return std::nullopt;
    Described described{kept->item, kept->item};
    change(described.now);
    store.describe(described.now);
    return described;
  });
}

}  // namespace plim_host
