#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "PlimLink/KeyFingerprint.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Reach/SignedRecord.h"
#include "System/Crypto/P256.h"

/// Records that prove who wrote them.
namespace PlimLink {

inline PlimProtocol::SignedRecord signedBytes(std::string record, const System::P256Key& key) {
  std::string signature = key.sign(record);
  return {{std::move(record)}, {key.publicKey()}, {std::move(signature)}};
}

template <class T>
PlimProtocol::SignedRecord signedRecord(const T& value, const System::P256Key& key) {
  return signedBytes(PlimProtocol::JSONWire::encode(value), key);
}

template <class T>
struct Verified {
  T value;
  std::string key;  ///< the signer's fingerprint
};

/// The record when its signature is that of its key and its bytes are such a record.
template <class T>
std::optional<Verified<T>> verified(const PlimProtocol::SignedRecord& record) {
  if (!System::signedBy(record.key.bytes, record.signature.bytes, record.record.bytes)) return std::nullopt;
  std::optional<T> value = PlimProtocol::JSONWire::decode<T>(record.record.bytes);
  if (!value) return std::nullopt;
  return Verified<T>{std::move(*value), KeyFingerprint::ofKey(record.key.bytes)};
}

}  // namespace PlimLink
