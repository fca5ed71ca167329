#include "plim-host/Host/VaultInputHost.h"

#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimHost/VaultInput/VaultInputSetup.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/VaultInputService/VaultInputService.h"
#include "plim-host/Host/Credentials.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"

namespace plim_host {
namespace {

std::unique_ptr<PlimMCP::VaultInputService> started(const PlimMCP::VaultInputService::Services& services) {
  if (services.vault.current().id != VaultFile::input) return nullptr;
  try {
    if (!VaultInputSetup::file().read()) {
      logLine("vault-input: selected but not registered; the request owner stays off");
      return nullptr;
    }
    auto service = std::make_unique<PlimMCP::VaultInputService>(services, VaultInputSetup::journal());
    logLine("vault-input: request owner is up for the separate location");
    return service;
  } catch (const std::exception& error) {
    logLine("vault-input: request owner stays off (" + std::string(error.what()) + ")");
    return nullptr;
  }
}

}  // namespace

VaultInputHost::VaultInputHost(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers,
                               const Credentials& credentials)
    : service_(started(
          {*secrets.vault.store, credentials.keys, answers.confirmer, secrets.filter, ground.policy, ground.clock})) {}

VaultInputHost::~VaultInputHost() = default;

void VaultInputHost::endLapsed() {
  if (service_) service_->endLapsed();
}

void VaultInputHost::equip(PlimMCP::RunnerServices& tools) {
  if (tools.door == PlimCore::AgentDoor::remote) tools.vaultInput = service_.get();
}

}  // namespace plim_host
