#pragma once

#include "Base/JSON/Record.h"

namespace PlimProtocol {

/// A record as its signer sends it: the bytes stay as they were signed.
struct SignedRecord {
  Base::Data record;     ///< JSON
  Base::Data key;        ///< the signer's public key, a point on the curve P-256 in 65 bytes
  Base::Data signature;  ///< ECDSA with SHA-256: r and s, 32 bytes each
  bool operator==(const SignedRecord&) const = default;
};
BASE_JSON(SignedRecord);

}  // namespace PlimProtocol
