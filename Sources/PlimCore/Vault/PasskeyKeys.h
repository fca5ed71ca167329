#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace PlimCore {

/// The cryptography of passkeys. Any thread may call.
class PasskeyKeys {
 public:
  struct Pair {
    std::string key;   ///< the private key, as `sign` takes it
    std::string x, y;  ///< the public key's numbers, 32 bytes each
  };

  virtual ~PasskeyKeys() = default;

  virtual Pair make() const = 0;
  /// An ECDSA signature of the bytes' SHA-256, in DER. Throws when the key is none.
  virtual std::string sign(std::string_view bytes, std::string_view key) const = 0;
  virtual std::string sha256(std::string_view bytes) const = 0;
  virtual std::string random(size_t count) const = 0;
};

}  // namespace PlimCore
