#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Base/Text/Coding.h"
#include "System/Crypto/Certificates.h"
#include "System/Crypto/Digest.h"

/// The name of a public key: its SHA-256 in 64 lower-case hexadecimal digits.
namespace PlimLink::KeyFingerprint {

/// Of a point on the curve P-256 in 65 bytes.
inline std::string ofKey(std::string_view publicKey) { return Base::hex(System::sha256(publicKey)); }

/// Of the key in a certificate in DER; missing when it holds none on that curve.
inline std::optional<std::string> ofCertificate(std::string_view certificate) {
  const std::optional<std::string> key = System::certificateKey(certificate);
  return key ? std::optional(ofKey(*key)) : std::nullopt;
}

}  // namespace PlimLink::KeyFingerprint
