#include "PlimHost/Vault/HealthCheck.h"

#include "PlimFill/Health/VaultHealth.h"
#include "PlimHost/Vault/HIBPRange.h"
#include "PlimHost/Vault/VaultFile.h"

namespace plim_host {

HealthCheck::HealthCheck(PlimCore::SecretStore& store, const PlimCore::Policy& policy, const System::HTTPS::Caller& web)
    : store_(store), policy_(policy), web_(web), directory_(policy, web, Base::monotonicClock()) {}

PlimCore::VaultHealthReport HealthCheck::run() {
  HIBPRange breaches(policy_, web_);
  std::shared_ptr<const PlimFill::TwoFactorSites> sites;
  if (VaultFile::twoFactor(policy_)) sites = directory_.sites();
  return PlimFill::VaultHealth::report(
      store_, VaultFile::breaches(policy_) ? &breaches : nullptr,
      {.twoFactor = sites.get(), .at = Base::systemWallClock().since1970(), .policy = policy_});
}

std::optional<PlimCore::VaultHealthReport> HealthCheck::lastHealth() const {
  Base::Monitor::Hold hold(monitor_);
  return last_;
}

void HealthCheck::keep(PlimCore::VaultHealthReport report) {
  Base::Monitor::Hold hold(monitor_);
  last_ = std::move(report);
}

}  // namespace plim_host
