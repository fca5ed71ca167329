#include "PlimHost/Vault/TwoFactorDirectory.h"

#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/HIBPRange.h"
#include "System/HTTPS/Client.h"

namespace plim_host {

std::shared_ptr<const PlimFill::TwoFactorSites> TwoFactorDirectory::sites() {
  Base::Monitor::Hold hold(monitor_);
  if (held_ && clock_.now() - fetched_ < policy_.vaultHealthEvery) return held_;
  std::string problem;
  const auto read = hold.away([&]() -> std::shared_ptr<const PlimFill::TwoFactorSites> {
    try {
      const std::string list = lookUp("2FA Directory", {.url = policy_.twoFactorURL}, policy_, web_).body;
      return std::make_shared<PlimFill::TwoFactorSites>(PlimFill::TwoFactorSites::hosts(list),
                                                        PlimCore::PublicSuffixes::standard());
    } catch (const std::exception& error) {
      problem = error.what();
      return nullptr;
    }
  });
  if (read) {
    held_ = read;
    fetched_ = clock_.now();
  } else {
    logLine("vault health: 2FA Directory not read (" + problem + "); " + (held_ ? "the last list" : "no list"));
  }
  return held_;
}

}  // namespace plim_host
