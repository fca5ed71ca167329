#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

#include "PlimVault/Book/VaultRecords.h"

namespace PlimVault {

/// All cryptography of the shared vault, with the private keys of one member. Bytes in, bytes out; any thread may call.
/// What throws throws VaultRefusal or System::CryptoError.
class VaultSealer {
 public:
  virtual ~VaultSealer() = default;

  /// This member's public keys.
  virtual DeviceKey me() const = 0;
  virtual VaultKey newVaultKey() const = 0;
  virtual std::string newEntryID() const = 0;

  virtual std::string seal(std::string_view plain, const VaultKey& key) const = 0;
  /// Throws when the box was changed or sealed with another key.
  virtual std::string open(std::string_view box, const VaultKey& key) const = 0;

  /// Seals the vault key for one member alone.
  virtual std::string wrap(const VaultKey& key, const DeviceKey& device) const = 0;
  /// Opens what was wrapped for `me`.
  virtual VaultKey unwrap(std::string_view wrapped) const = 0;

  virtual std::string sign(std::string_view bytes) const = 0;
  /// False for whatever is malformed.
  virtual bool verify(std::string_view signature, std::string_view bytes, const DeviceKey& by) const = 0;

  /// The same bytes each time for a secret and a label.
  virtual std::string derive(std::string_view secret, std::string_view label, size_t count) const = 0;
  /// The member that stands for a recovery code; the same keys each time for a seed.
  virtual std::unique_ptr<VaultSealer> recoverySealer(std::string_view seed) const = 0;
};

}  // namespace PlimVault
