#include "plim-host/Options/FillNews.h"

#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Fill/CredentialIDs.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/VaultFile.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Options/Options.h"

namespace plim_host {

Event fillLineOpened() {
  return {"fillLineOpened", [](Host& host) {
            host.fills = true;
            refreshFillIDs(host);
          }};
}

Event browserFills() {
  return {"browserFills", [](Host& host) { host.fillsBrowser = true; }};
}

void refreshFillIDs(Host& host) {
  if (!host.fills || !VaultFile::fillIDs(host.policy)) return;
  host.work.start([&store = *host.vault.store] {
    try {
      CredentialIDs::replace(store.items());
    } catch (const std::exception& error) {
      logLine("autofill: ids not made again: " + std::string(error.what()));
    }
  });
}

}  // namespace plim_host
