#pragma once

#include <functional>
#include <memory>
#include <string>

#include "PlimCore/Secrets/SeenSecrets.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimCore/Vault/VaultDigests.h"
#include "PlimCore/Vault/VaultUses.h"

namespace PlimCore {
struct Policy;
}

namespace System {
class Keychain;
}

namespace plim_host {

/// A place that cannot be used in this run: the person chose it, so nothing is read from or kept in another instead.
class UnavailableVault : public PlimCore::SecretStore {
 public:
  /// `fail` throws what every use throws.
  UnavailableVault(PlimWords::Phrase place, std::function<void()> fail)
      : place_(std::move(place)), fail_(std::move(fail)) {}

  PlimWords::Phrase place() const override { return place_; }
  std::vector<PlimCore::KeptSecret> items() override { return fail_(), std::vector<PlimCore::KeptSecret>(); }
  std::optional<std::string> value(const std::string&) override { return fail_(), std::nullopt; }
  void doAsOne(const Steps&) override { fail_(); }

 private:
  const PlimWords::Phrase place_;
  const std::function<void()> fail_;
};

struct VaultSources {
  std::shared_ptr<const System::Keychain> keychain;  ///< of the person who runs the host
  /// Makes the vault that devices share; may throw. Missing where there is none.
  std::function<std::shared_ptr<PlimCore::SecretStore>()> shared = {};
};

/// The host's one vault, in the place that vault.json names. Values that pass through it are known to `digests`.
std::shared_ptr<PlimCore::SwitchStore> vaultStore(const VaultSources& sources,
                                                  const std::shared_ptr<PlimCore::VaultDigests>& digests);

/// Reads all values of the present place into the digests. Throws the store's errors.
void refreshDigests(const PlimCore::SwitchStore& vault);
/// Knows the values of a copy of the present place until that is read.
void expectDigests(const PlimCore::SwitchStore& vault, PlimCore::SecretStore& copy);
/// Hides the accounts that agents have put in, as in the run in which they did. Throws the store's errors.
void hideUsedAccounts(PlimCore::SecretStore& vault, const std::vector<PlimCore::VaultUse>& uses,
                      PlimCore::SeenSecrets& seen);
/// Moves passkeys that lie alone to their logins.
void foldPasskeys(PlimCore::SwitchStore& vault, const PlimCore::Policy& policy);

}  // namespace plim_host
