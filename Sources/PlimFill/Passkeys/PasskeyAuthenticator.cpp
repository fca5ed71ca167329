#include "PlimFill/Passkeys/PasskeyAuthenticator.h"

#include "Base/Text/Bytes.h"
#include "Base/Text/Text.h"
#include "PlimCore/Person/PersonInput.h"
#include "PlimCore/Secrets/SecretRef.h"

namespace PlimFill {
namespace {

// Flags: the person was there and was checked; the passkey may be on other devices, and is.
constexpr uint8_t signing = 0x01 | 0x04 | 0x08 | 0x10;
constexpr uint8_t withCredential = 0x40;

constexpr size_t credentialSize = 16;
constexpr size_t longestSiteName = PlimCore::SecretRef::maxName - 3;  // room for "-99"

/// The shortest beginning for a kind and its number.
std::string head(uint8_t kind, uint64_t number) {
  const auto first = [&](int small) { return std::string(1, static_cast<char>(kind << 5 | small)); };
  if (number < 24) return first(static_cast<int>(number));
  std::string bytes;
  if (number <= UINT8_MAX) {
    bytes = first(24);
    Base::append(bytes, static_cast<uint8_t>(number));
  } else if (number <= UINT16_MAX) {
    bytes = first(25);
    Base::append(bytes, static_cast<uint16_t>(number));
  } else if (number <= UINT32_MAX) {
    bytes = first(26);
    Base::append(bytes, static_cast<uint32_t>(number));
  } else {
    bytes = first(27);
    Base::append(bytes, number);
  }
  return bytes;
}

/// The public key as COSE has it (RFC 9053): one for ES256 on P-256.
std::string publicKey(const PlimCore::PasskeyKeys::Pair& pair) {
  using namespace CBOR;
  return map(5) + integer(1) + integer(2) + integer(3) + integer(-7) + integer(-1) + integer(1) + integer(-2) +
         bytes(pair.x) + integer(-3) + bytes(pair.y);
}

}  // namespace

std::string CBOR::integer(int64_t value) {
  return value >= 0 ? head(0, static_cast<uint64_t>(value)) : head(1, ~static_cast<uint64_t>(value));
}

std::string CBOR::bytes(std::string_view value) { return head(2, value.size()).append(value); }

std::string CBOR::text(std::string_view value) { return head(3, value.size()).append(value); }

std::string CBOR::map(size_t pairs) { return head(5, pairs); }

std::string PasskeyAuthenticator::data(std::string_view site, uint8_t flags) const {
  std::string data = keys_.sha256(site);
  data += static_cast<char>(flags);
  Base::append(data, uint32_t{0});  // kept passkeys count nothing
  return data;
}

PasskeyAuthenticator::Registration PasskeyAuthenticator::make(const std::string& site, const std::string& user,
                                                              const std::string& userHandle) const {
  const PlimCore::PasskeyKeys::Pair pair = keys_.make();
  const std::string credential = keys_.random(credentialSize);
  std::string data = this->data(site, signing | withCredential) + std::string(16, '\0');  // of no known maker
  Base::append(data, static_cast<uint16_t>(credential.size()));
  data += credential + publicKey(pair);
  return {{site, user, {credential}, {userHandle}},
          pair.key,
          CBOR::map(3) + CBOR::text("fmt") + CBOR::text("none") + CBOR::text("attStmt") + CBOR::map(0) +
              CBOR::text("authData") + CBOR::bytes(data)};
}

PasskeyAuthenticator::Assertion PasskeyAuthenticator::sign(const PlimCore::PasskeyKey& key,
                                                           std::string_view clientDataHash) const {
  std::string data = this->data(key.passkey.site, signing);
  std::string signature = keys_.sign(data + std::string(clientDataHash), key.key);
  return {std::move(data), std::move(signature)};
}

std::string PasskeyAuthenticator::itemName(std::string_view site, const std::set<std::string>& taken) {
  const auto isLetter = [](char32_t c) { return (c >= U'a' && c <= U'z') || (c >= U'0' && c <= U'9'); };
  std::string base;
  for (const char32_t each : Base::codePoints(Base::lower(site))) {
    const bool isPlain = isLetter(each) || each == U'-' || each == U'_' || each == U'.';
    if (!base.empty() || isLetter(each)) base += isPlain ? static_cast<char>(each) : '-';
  }
  return PlimCore::PersonInputs::free(base.empty() ? "site" : base.substr(0, longestSiteName), taken);
}

}  // namespace PlimFill
