#include "plim-host/Host/HostSecrets.h"

#include "PlimCore/Vault/SwitchStore.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace plim_host {

void HostSecrets::equip(PlimMCP::RunnerServices& tools) {
  tools.vault = vault.store.get();
  tools.health = &vault.health;
}

}  // namespace plim_host
