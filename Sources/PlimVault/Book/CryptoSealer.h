#pragma once

#include <functional>
#include <mutex>
#include <optional>

#include "PlimVault/Book/VaultSealer.h"
#include "System/Crypto/P256.h"

namespace PlimVault {

/// The sealer that every device uses: AES-GCM, HPKE, ECDSA and HKDF. It stores nothing.
class CryptoSealer : public VaultSealer {
 public:
  struct Keys {
    System::P256Key signing, sealing;
  };
  CryptoSealer(System::P256Key signing, System::P256Key sealing)
      : keys_(Keys{std::move(signing), std::move(sealing)}) {}
  /// With keys that are read when one is needed. What `read` throws passes, and it is called again the next time.
  explicit CryptoSealer(std::function<Keys()> read) : read_(std::move(read)) {}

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
  const Keys& keys() const;

  const std::function<Keys()> read_;
  mutable std::once_flag isRead_;
  mutable std::optional<Keys> keys_;  // there once `isRead_`, or from the start
};

}  // namespace PlimVault
