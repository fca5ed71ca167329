#pragma once

#include <string>
#include <string_view>

#include "Base/JSON/Record.h"
#include "PlimCore/Person/ReviewLink.h"
#include "System/Crypto/P256.h"

/// How the two ends of the review link find and understand each other. Every byte is part of the wire format
/// (docs/review-link.md), and other programs speak it too. Keys are 32 bytes. Whatever does not fit or was changed
/// throws System::CryptoError.
namespace PlimReview::ReviewSeal {

/// The name of the mailbox in which the two ends of a code meet: 32 hexadecimal digits.
std::string joinID(const PlimCore::ReviewCode& code);
/// Seals what lies in that mailbox.
std::string joinKey(const PlimCore::ReviewCode& code);
/// Seals the letters between the owner of `mine` and the owner of the public key `theirs`; both get the same.
std::string letterKey(const System::P256Key& mine, std::string_view theirs);

std::string seal(std::string_view bytes, std::string_view key);
std::string open(std::string_view box, std::string_view key);

template <Base::Records::IsRecord Record>
std::string seal(const Record& record, std::string_view key) {
  return seal(Base::toJSON(record).encoded(), key);
}
/// Throws Base::JSONError when the box holds something else.
template <Base::Records::IsRecord Record>
Record open(std::string_view box, std::string_view key) {
  return Base::fromJSON<Record>(Base::JSON::parse(open(box, key)));
}

}  // namespace PlimReview::ReviewSeal
