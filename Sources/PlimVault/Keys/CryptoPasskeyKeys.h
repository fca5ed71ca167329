#pragma once

#include "PlimCore/Vault/PasskeyKeys.h"

namespace PlimVault {

/// Keys on the curve P-256; a private one is its number in 32 bytes. What throws throws System::CryptoError.
class CryptoPasskeyKeys : public PlimCore::PasskeyKeys {
 public:
  Pair make() const override;
  std::string sign(std::string_view bytes, std::string_view key) const override;
  std::string sha256(std::string_view bytes) const override;
  std::string random(size_t count) const override;

  /// The form in which programs hand private keys to each other, and back.
  std::string pkcs8(std::string_view raw) const;
  std::string raw(std::string_view pkcs8) const;
};

}  // namespace PlimVault
