#pragma once

#include "PlimVault/Book/CryptoSealer.h"
#include "PlimVault/Book/VaultServer.h"
#include "System/Keychain/Keychain.h"

namespace PlimVault {

/// What this machine holds of the shared vault, in its user's keychain. Throws KeychainError, and JSONError for an item
/// that is not what it should be; such a one is never written over by a reading.
class KeychainVaultDevice : public VaultDevice {
 public:
  explicit KeychainVaultDevice(std::shared_ptr<const System::Keychain> keychain) : keychain_(std::move(keychain)) {}

  /// This machine's keys, made by the first call and the same from then on.
  CryptoSealer sealer() const;

  std::optional<VaultHeld> load() override;
  void save(const VaultHeld& held) override;
  void forget() override;
  std::optional<std::string> unshownCode() override;
  void keepUnshownCode(const std::optional<std::string>& seed) override;

 private:
  std::optional<std::string> read(const std::string& name) const;
  void write(const std::string& name, const std::string& value) const;
  void remove(const std::string& name) const;

  const std::shared_ptr<const System::Keychain> keychain_;
};

}  // namespace PlimVault
