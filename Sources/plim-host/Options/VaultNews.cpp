#include "plim-host/Options/VaultNews.h"

#include "PlimHost/Log/Log.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Options/Options.h"

namespace plim_host {

Event vaultLockChanged(bool open) {
  return {"vaultLock", [open](Host& host) {
            logLine(std::string("vault: ") + (open ? "opened" : "locked"));
            if (!open) host.vault.holds->drop();
            refreshOptions(host);
          }};
}

Event vaultUsed() { return {"vaultUsed", refreshOptions}; }

}  // namespace plim_host
