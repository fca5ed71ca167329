#include "PlimVault/Keys/CryptoPasskeyKeys.h"

#include "Base/Random.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/P256.h"

namespace PlimVault {

using System::P256Key;

PlimCore::PasskeyKeys::Pair CryptoPasskeyKeys::make() const {
  const P256Key key = P256Key::make();
  const std::string point = key.publicKey();  // a byte for its form, then x and y
  return {key.raw(), point.substr(1, 32), point.substr(33)};
}

std::string CryptoPasskeyKeys::sign(std::string_view bytes, std::string_view key) const {
  return P256Key::fromRaw(key).signDER(bytes);
}

std::string CryptoPasskeyKeys::sha256(std::string_view bytes) const { return System::sha256(bytes); }

std::string CryptoPasskeyKeys::random(size_t count) const { return Base::randomBytes(count); }

std::string CryptoPasskeyKeys::pkcs8(std::string_view raw) const { return P256Key::fromRaw(raw).pkcs8(); }

std::string CryptoPasskeyKeys::raw(std::string_view pkcs8) const { return P256Key::fromPKCS8(pkcs8).raw(); }

}  // namespace PlimVault
