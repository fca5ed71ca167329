#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace System {

/// A private key on the curve P-256, for signing or for agreeing on a secret. Copies share it; any thread may use it.
/// Public keys are points in 65 bytes: 4, then x and y.
class P256Key {
 public:
  static P256Key make();
  /// From the 32 bytes of `raw`. Throws CryptoError when they are no key.
  static P256Key fromRaw(std::string_view raw);
  /// From PKCS#8 in DER. Throws CryptoError when it holds no key of this kind.
  static P256Key fromPKCS8(std::string_view der);

  std::string raw() const;
  std::string pkcs8() const;
  std::string publicKey() const;

  /// An ECDSA signature of the bytes' SHA-256: r and s, 32 bytes each.
  std::string sign(std::string_view bytes) const;
  /// The same in DER.
  std::string signDER(std::string_view bytes) const;
  /// The secret that this key and the other's public key give, and the other way round: 32 bytes. Throws CryptoError
  /// when `theirs` is no public key.
  std::string agree(std::string_view theirs) const;

  struct Handle;

 private:
  explicit P256Key(std::shared_ptr<const Handle> handle) : handle_(std::move(handle)) {}

  std::shared_ptr<const Handle> handle_;
};

/// Whether `signature`, of 64 bytes, is that of the key's owner. False for whatever is malformed.
bool signedBy(std::string_view publicKey, std::string_view signature, std::string_view bytes);

/// Seals bytes for the owner of a public key alone, by HPKE (RFC 9180) in base mode with P-256, HKDF-SHA256 and
/// AES-256-GCM. The box is a public key (65 bytes) and the sealed bytes with their tag (16 bytes). `info` has to be the
/// same again to open it. Throws CryptoError.
std::string hpkeWrap(std::string_view publicKey, std::string_view info, std::string_view bytes);
std::string hpkeUnwrap(const P256Key& key, std::string_view info, std::string_view box, std::string_view beside = {});

}  // namespace System
