#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "System/Crypto/Seal.h"

namespace System {

/// A PKCS#12 file could not be opened; `status` tells why in the numbers that the texts show.
struct PKCS12Error : CryptoError {
  PKCS12Error(const std::string& what, int status) : CryptoError(what), status(status) {}
  int status;
};

constexpr int wrongPassword = -25293;  ///< or damaged bytes, which look the same
constexpr int unreadableFile = -26275;

/// What proves a server's or a device's name: its private key and certificates.
struct KeyAndCertificates {
  std::string key;                        ///< PKCS#8 in DER
  std::vector<std::string> certificates;  ///< in DER, the key's own first
};

/// Opens a PKCS#12 file. Throws PKCS12Error, with status 0 when the file holds no key with a certificate.
KeyAndCertificates openPKCS12(std::string_view bytes, const std::string& password);

/// A new key on the curve P-256 with a certificate that it signed itself, good for so many days, as a PKCS#12 file.
std::string newIdentity(const std::string& name, int days, const std::string& password);

/// The public key of a certificate in DER, as a point on the curve P-256 in 65 bytes; missing when it holds none.
std::optional<std::string> certificateKey(std::string_view der);

/// From when until when a certificate counts, in seconds since 1970.
struct Validity {
  double from = 0, until = 0;
};
/// Of the first certificate in a PEM text; missing when there is none.
std::optional<Validity> validityOf(std::string_view pem);

}  // namespace System
