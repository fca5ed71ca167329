#include "PlimHost/Vault/E2EVault.h"

#include "Base/Time/Clock.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimVault/Keychain/KeychainVaultDevice.h"
#include "PlimVault/Service/HTTPVaultServer.h"
#include "PlimVault/Shared/E2EStore.h"

namespace plim_host {

std::shared_ptr<PlimVault::E2EStore> E2EVault::store() const {
  const auto device = std::make_shared<PlimVault::KeychainVaultDevice>(keychain);
  return std::make_shared<PlimVault::E2EStore>(PlimVault::E2EStore::Services{
      .server = std::make_shared<PlimVault::HTTPVaultServer>(policy, web),
      .device = device,
      .sealer = std::shared_ptr<PlimVault::VaultSealer>(new PlimVault::CryptoSealer(device->sealer())),
      .name = computer.value_or("computer"),
      .policy = policy,
      .clock = Base::systemWallClock(),
      .joined = joined});
}

}  // namespace plim_host
