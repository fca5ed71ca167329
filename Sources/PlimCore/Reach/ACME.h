#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

/// What a certificate authority is sent by ACME (RFC 8555), signed with a key on the curve P-256. Nothing here calls
/// anybody or holds a private key.
namespace PlimCore::ACME {

using Digest = std::function<std::string(std::string_view)>;  ///< SHA-256

/// The account's public key, 32 bytes each.
struct Key {
  std::string x, y;

  /// From an uncompressed point of 65 bytes; missing when it is none.
  static std::optional<Key> fromPoint(std::string_view point);

  /// A JSON Web Key, in the very bytes that its thumbprint is made of.
  std::string jwk() const;
  std::string thumbprint(const Digest& sha256) const;
  bool operator==(const Key&) const = default;
};

/// How a request tells who signed it: with the whole key, or with the account's address once there is one.
using Signer = std::variant<Key, std::string>;

/// The body of a request: a JSON Web Signature. Without a payload it only reads. `sign` gives r and s of an ECDSA
/// signature over SHA-256, 32 bytes each, and may throw.
std::string jws(const std::optional<std::string>& payload, const std::string& url, const std::string& nonce,
                const Signer& by, const std::function<std::string(std::string_view)>& sign);

/// The text of the DNS record that answers a challenge.
std::string dnsValue(const std::string& token, const Key& key, const Digest& sha256);

}  // namespace PlimCore::ACME
