#pragma once

#include "PlimVault/Book/CryptoSealer.h"
#include "PlimVault/Book/VaultServer.h"
#include "PlimVault/Keychain/KeychainText.h"

namespace PlimVault {

/// One of this machine's own texts about the vault, which is no item of it.
KeychainText deviceText(std::shared_ptr<const System::Keychain> keychain, const std::string& name);

/// What this machine holds of the shared vault, in its user's keychain. Throws KeychainError, and JSONError for an item
/// that is not what it should be; such a one is never written over by a reading.
class KeychainVaultDevice : public VaultDevice {
 public:
  explicit KeychainVaultDevice(std::shared_ptr<const System::Keychain> keychain) : keychain_(std::move(keychain)) {}

  /// The item changes whenever a program of this machine sees that the shared vault's items did.
  static bool isMemory(const System::KeychainItem& item);

  /// This machine's keys, made by the first call and the same from then on.
  CryptoSealer sealer() const;

  std::optional<VaultHeld> load() override;
  void save(const VaultHeld& held) override;
  void forget() override;
  std::optional<VaultState> lastState() override;
  void keepState(const VaultState& state) override;
  VaultMemory memory(const std::string& vault) override;
  void remember(const std::string& vault, const VaultMemory& memory) override;
  std::vector<VaultHeld> givenUp() override;
  void keepGivenUp(const std::vector<VaultHeld>& all) override;
  std::optional<std::string> unshownCode() override;
  void keepUnshownCode(const std::optional<std::string>& seed) override;

 private:
  KeychainText text(const std::string& name) const { return deviceText(keychain_, name); }

  const std::shared_ptr<const System::Keychain> keychain_;
};

}  // namespace PlimVault
