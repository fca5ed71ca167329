#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>

#include "PlimCore/Shared/Passkey.h"
#include "PlimCore/Vault/PasskeyKeys.h"

namespace PlimFill {

/// Makes passkeys and signs with them, in the forms of WebAuthn. The person was asked before. Any thread may call.
class PasskeyAuthenticator {
 public:
  explicit PasskeyAuthenticator(const PlimCore::PasskeyKeys& keys) : keys_(keys) {}

  struct Registration {
    PlimCore::Passkey passkey;
    std::string key;                ///< the private one
    std::string attestationObject;  ///< what the site keeps; it vouches for nobody
    bool operator==(const Registration&) const = default;
  };
  Registration make(const std::string& site, const std::string& user, const std::string& userHandle) const;

  struct Assertion {
    std::string authenticatorData, signature;
    bool operator==(const Assertion&) const = default;
  };
  /// Throws the error of the keys when the private one is none.
  Assertion sign(const PlimCore::PasskeyKey& key, std::string_view clientDataHash) const;
  std::string hash(std::string_view bytes) const { return keys_.sha256(bytes); }

  /// The name of a new vault item for a passkey of that site.
  static std::string itemName(std::string_view site, const std::set<std::string>& taken);

 private:
  std::string data(std::string_view site, uint8_t flags) const;

  const PlimCore::PasskeyKeys& keys_;
};

/// The few forms of CBOR (RFC 8949) that a passkey's site is told.
namespace CBOR {

std::string integer(int64_t value);
std::string bytes(std::string_view value);
std::string text(std::string_view value);
/// What begins a map; its keys and values follow, each in its own form.
std::string map(size_t pairs);

}  // namespace CBOR

}  // namespace PlimFill
