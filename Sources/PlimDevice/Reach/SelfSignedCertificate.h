#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "Base/Time/Date.h"

/// Writes an X.509 certificate for a key that lies elsewhere, in DER.
namespace PlimProtocol::SelfSignedCertificate {

struct Content {
  std::string publicKey;  ///< a point on the curve P-256 in 65 bytes
  std::string commonName;
  std::string serial;  ///< a number, the highest byte first
  Base::Date validFrom;
  Base::Date until;
};

/// `sign` gets the bytes to be signed, once, and gives an ECDSA signature with SHA-256 in DER. What it throws goes to
/// the caller.
std::string der(const Content& content, const std::function<std::string(std::string_view)>& sign);

// The parts of DER, each a tag, a length and a content.

std::string tlv(unsigned char tag, std::string_view content);
std::string length(size_t count);
std::string integer(std::string_view bytes);
std::string bitString(std::string_view bytes);
std::string name(std::string_view commonName);
std::string time(Base::Date date);

}  // namespace PlimProtocol::SelfSignedCertificate
