#pragma once

#include "PlimHost/Secrets/FileFilter.h"
#include "PlimMCP/SignIn/KeyRequest.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Options/VaultNews.h"
#include "plim-host/Options/VaultReads.h"

namespace plim_host {

/// The vault, and the filter that hides its values and other secrets from agents. Everything that shows, keeps or logs
/// a text uses the filter, so it comes first and goes last.
struct HostSecrets : Capability {
  explicit HostSecrets(const Ground& ground)
      : vault(ground.policy, ground.web, news(ground.post)), filter(ground.policy, vault.parts()) {}

  void equip(PlimMCP::RunnerServices& tools) override;

  HostVault vault;
  FileFilter filter;

  /// Of what the vault keeps, for whoever asks for a key to it.
  const PlimMCP::ReadVaultNames names = [this] { return PlimMCP::vaultNames(*filter.parts().store); };
  bool isOpen() const { return vault.gate->isOpen(); }

 private:
  static HostVault::Told news(const Post& post) {
    return {[post](bool open) {
              post(vaultLockChanged(open));
              if (!open) post(vaultLocked());
            },
            [post] { post(lookAnew()); }, [post] { post(vaultChanged()); },
            [post](const auto& names) { post(vaultJoined(names)); }};
  }
};

}  // namespace plim_host
