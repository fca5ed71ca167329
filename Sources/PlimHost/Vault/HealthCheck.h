#pragma once

#include "Base/Threads/Monitor.h"
#include "PlimCore/Vault/VaultHealth.h"
#include "PlimHost/Vault/TwoFactorDirectory.h"

namespace PlimCore {
class SecretStore;
struct Policy;
}  // namespace PlimCore

namespace plim_host {

/// Looks through the vault for passwords that should be changed, and has the last report for agents. Any thread may
/// call.
class HealthCheck : public PlimCore::VaultHealthSource {
 public:
  /// All outlive it.
  HealthCheck(PlimCore::SecretStore& store, const PlimCore::Policy& policy, const System::HTTPS::Caller& web);

  /// Waits for the public lists that the person's choices allow. Throws the store's errors.
  PlimCore::VaultHealthReport run();

  std::optional<PlimCore::VaultHealthReport> lastHealth() const override;
  void keep(PlimCore::VaultHealthReport report);

 private:
  PlimCore::SecretStore& store_;
  const PlimCore::Policy& policy_;
  const System::HTTPS::Caller& web_;
  TwoFactorDirectory directory_;
  mutable Base::Monitor monitor_;
  std::optional<PlimCore::VaultHealthReport> last_ GUARDED_BY(monitor_);
};

}  // namespace plim_host
