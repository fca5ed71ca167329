#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimCore/Shared/Passkey.h"
#include "PlimMCP/PersonSteps/PasskeyLender.h"
#include "PlimVault/Keys/CryptoPasskeyKeys.h"

namespace PlimCore {
class PasskeySource;
class SecretStore;
struct Policy;
}  // namespace PlimCore
namespace PlimMCP {
class PhoneConfirmer;
}

namespace plim_host {

/// Passkeys between the vault and the agent browser. Agents never see a key: a tab gets it for one sign-in, and a new
/// one that a page makes goes to the vault when the person wants that. Any thread.
class HostPasskeys : public PlimMCP::PasskeyLender {
 public:
  /// Gives a tab the private key in PKCS#8, for one sign-in.
  using Lend = std::function<void(const PlimCore::Passkey&, const std::string& pkcs8, const std::string& tab)>;
  /// References outlive the object.
  struct Services {
    PlimCore::PasskeySource& source;
    PlimCore::SecretStore& vault;
    PlimMCP::PhoneConfirmer& confirmer;
    const PlimCore::Policy& policy;
    Lend lend;
  };
  explicit HostPasskeys(Services services) : services_(std::move(services)) {}

  void lend(const Loan& loan) override;
  /// Waits for the person. True once the vault has it; after a failure they are asked again, with the reason, so that a
  /// site is not left with a key that nobody has.
  bool keep(const PlimCore::Passkey& passkey, const std::string& pkcs8) const;

 private:
  bool isWanted(const PlimCore::Passkey& passkey, const std::optional<PlimWords::Phrase>& failure) const;

  const Services services_;
  const PlimVault::CryptoPasskeyKeys keys_;
};

}  // namespace plim_host
