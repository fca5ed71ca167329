#pragma once

#include "PlimVault/Book/VaultSealer.h"
#include "System/Crypto/P256.h"

namespace PlimVault {

/// The sealer that every device uses: AES-GCM, HPKE, ECDSA and HKDF. It never changes and stores nothing.
class CryptoSealer : public VaultSealer {
 public:
  CryptoSealer(System::P256Key signing, System::P256Key sealing)
      : signing_(std::move(signing)), sealing_(std::move(sealing)) {}

  DeviceKey me() const override;
  VaultKey newVaultKey() const override;
  std::string newEntryID() const override;
  std::string seal(std::string_view plain, const VaultKey& key) const override;
  std::string open(std::string_view box, const VaultKey& key) const override;
  std::string wrap(const VaultKey& key, const DeviceKey& device) const override;
  VaultKey unwrap(std::string_view wrapped) const override;
  std::string sign(std::string_view bytes) const override;
  bool verify(std::string_view signature, std::string_view bytes, const DeviceKey& by) const override;
  std::string derive(std::string_view secret, std::string_view label, size_t count) const override;
  std::unique_ptr<VaultSealer> recoverySealer(std::string_view seed) const override;

 private:
  System::P256Key signing_, sealing_;
};

}  // namespace PlimVault
