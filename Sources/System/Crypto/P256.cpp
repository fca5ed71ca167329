#include "System/Crypto/P256.h"

#include <openssl/core_names.h>
#include <openssl/ecdsa.h>
#include <openssl/param_build.h>

#include "System/Crypto/OpenSSL.h"
#include "System/Crypto/Seal.h"

namespace System {

struct P256Key::Handle {
  OpenSSL::Key key;
};

namespace {

using KeyContext = OpenSSL::Owned<EVP_PKEY_CTX, EVP_PKEY_CTX_free>;
using Group = OpenSSL::Owned<EC_GROUP, EC_GROUP_free>;
using Place = OpenSSL::Owned<EC_POINT, EC_POINT_free>;
using Signature = OpenSSL::Owned<ECDSA_SIG, ECDSA_SIG_free>;
using Digesting = OpenSSL::Owned<EVP_MD_CTX, EVP_MD_CTX_free>;

constexpr size_t numberSize = 32, pointBytes = 65;
constexpr char curve[] = "prime256v1";

std::string bytesOf(const BIGNUM* number) {
  std::string bytes(numberSize, '\0');
  OpenSSL::check(BN_bn2binpad(number, OpenSSL::bytes(bytes), int(numberSize)) == int(numberSize),
                 "A number of the key is too long");
  return bytes;
}

/// A key from its point, and from its number when it is a private one.
OpenSSL::Key keyOf(std::string_view point, const BIGNUM* number) {
  const OpenSSL::Owned<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> parts(OSSL_PARAM_BLD_new());
  OSSL_PARAM_BLD_push_utf8_string(parts.get(), OSSL_PKEY_PARAM_GROUP_NAME, curve, 0);
  OSSL_PARAM_BLD_push_octet_string(parts.get(), OSSL_PKEY_PARAM_PUB_KEY, point.data(), point.size());
  if (number) OSSL_PARAM_BLD_push_BN(parts.get(), OSSL_PKEY_PARAM_PRIV_KEY, number);
  const OpenSSL::Owned<OSSL_PARAM, OSSL_PARAM_free> all(OSSL_PARAM_BLD_to_param(parts.get()));
  const KeyContext context(EVP_PKEY_CTX_new_from_name(nullptr, "EC", nullptr));
  EVP_PKEY* key = nullptr;
  OpenSSL::check(
      EVP_PKEY_fromdata_init(context.get()) == 1 &&
          EVP_PKEY_fromdata(context.get(), &key, number ? EVP_PKEY_KEYPAIR : EVP_PKEY_PUBLIC_KEY, all.get()) == 1,
      "The bytes are no key on the curve P-256");
  return OpenSSL::Key(key);
}

OpenSSL::Key publicKeyOf(std::string_view point) {
  if (point.size() != pointBytes || point[0] != 4) throw CryptoError("A public key on the curve P-256 has 65 bytes");
  return keyOf(point, nullptr);
}

std::string pointFor(const BIGNUM* number) {
  const Group group(EC_GROUP_new_by_curve_name(NID_X9_62_prime256v1));
  if (BN_is_zero(number) || BN_cmp(number, EC_GROUP_get0_order(group.get())) >= 0) {
    throw CryptoError("The number is no key on the curve P-256");
  }
  const Place place(EC_POINT_new(group.get()));
  std::string point(pointBytes, '\0');
  OpenSSL::check(EC_POINT_mul(group.get(), place.get(), number, nullptr, nullptr, nullptr) == 1 &&
                     EC_POINT_point2oct(group.get(), place.get(), POINT_CONVERSION_UNCOMPRESSED, OpenSSL::bytes(point),
                                        point.size(), nullptr) == pointBytes,
                 "The public key cannot be found");
  return point;
}

}  // namespace

bool OpenSSL::isP256(const EVP_PKEY* key) {
  char group[32] = "";
  return EVP_PKEY_get_group_name(key, group, sizeof group, nullptr) == 1 && std::string_view(group) == curve;
}

std::string OpenSSL::pointOf(const EVP_PKEY* key) {
  BIGNUM *x = nullptr, *y = nullptr;
  const bool good = EVP_PKEY_get_bn_param(key, OSSL_PKEY_PARAM_EC_PUB_X, &x) == 1 &&
                    EVP_PKEY_get_bn_param(key, OSSL_PKEY_PARAM_EC_PUB_Y, &y) == 1;
  const Number ownedX(x), ownedY(y);
  check(good, "The public key cannot be read");
  return "\x04" + bytesOf(x) + bytesOf(y);
}

P256Key P256Key::make() {
  OpenSSL::Key key(EVP_EC_gen(curve));
  OpenSSL::check(key != nullptr, "A key cannot be made");
  return P256Key(std::make_shared<const Handle>(std::move(key)));
}

P256Key P256Key::fromRaw(std::string_view raw) {
  if (raw.size() != numberSize) throw CryptoError("A private key on the curve P-256 has 32 bytes");
  const OpenSSL::Number number(BN_secure_new());
  OpenSSL::check(BN_bin2bn(OpenSSL::bytes(raw), int(raw.size()), number.get()) != nullptr, "The key cannot be read");
  return P256Key(std::make_shared<const Handle>(keyOf(pointFor(number.get()), number.get())));
}

P256Key P256Key::fromPKCS8(std::string_view der) {
  const unsigned char* at = OpenSSL::bytes(der);
  const OpenSSL::Owned<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> info(
      d2i_PKCS8_PRIV_KEY_INFO(nullptr, &at, long(der.size())));
  OpenSSL::Key key(info ? EVP_PKCS82PKEY(info.get()) : nullptr);
  OpenSSL::check(key && OpenSSL::isP256(key.get()), "The bytes are no private key on the curve P-256");
  return P256Key(std::make_shared<const Handle>(std::move(key)));
}

std::string P256Key::raw() const {
  BIGNUM* number = nullptr;
  OpenSSL::check(EVP_PKEY_get_bn_param(handle_->key.get(), OSSL_PKEY_PARAM_PRIV_KEY, &number) == 1,
                 "The key cannot be read");
  return bytesOf(OpenSSL::Number(number).get());
}

std::string P256Key::pkcs8() const {
  const OpenSSL::Owned<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> info(EVP_PKEY2PKCS8(handle_->key.get()));
  OpenSSL::check(info != nullptr, "The key cannot be written");
  return OpenSSL::encoded<const PKCS8_PRIV_KEY_INFO>(i2d_PKCS8_PRIV_KEY_INFO, info.get());
}

std::string P256Key::publicKey() const { return OpenSSL::pointOf(handle_->key.get()); }

std::string P256Key::signDER(std::string_view bytes) const {
  const Digesting digesting(EVP_MD_CTX_new());
  std::string signature(size_t(EVP_PKEY_get_size(handle_->key.get())), '\0');
  size_t size = signature.size();
  OpenSSL::check(
      EVP_DigestSignInit(digesting.get(), nullptr, EVP_sha256(), nullptr, handle_->key.get()) == 1 &&
          EVP_DigestSign(digesting.get(), OpenSSL::bytes(signature), &size, OpenSSL::bytes(bytes), bytes.size()) == 1,
      "The bytes cannot be signed");
  signature.resize(size);
  return signature;
}

std::string P256Key::sign(std::string_view bytes) const {
  const std::string der = signDER(bytes);
  const unsigned char* at = OpenSSL::bytes(der);
  const Signature signature(d2i_ECDSA_SIG(nullptr, &at, long(der.size())));
  OpenSSL::check(signature != nullptr, "The signature cannot be read");
  return bytesOf(ECDSA_SIG_get0_r(signature.get())) + bytesOf(ECDSA_SIG_get0_s(signature.get()));
}

std::string P256Key::agree(std::string_view theirs) const {
  const OpenSSL::Key other = publicKeyOf(theirs);
  const KeyContext context(EVP_PKEY_CTX_new(handle_->key.get(), nullptr));
  std::string secret(numberSize, '\0');
  size_t size = secret.size();
  OpenSSL::check(EVP_PKEY_derive_init(context.get()) == 1 &&
                     EVP_PKEY_derive_set_peer(context.get(), other.get()) == 1 &&
                     EVP_PKEY_derive(context.get(), OpenSSL::bytes(secret), &size) == 1 && size == numberSize,
                 "The keys agree on no secret");
  return secret;
}

bool signedBy(std::string_view publicKey, std::string_view signature, std::string_view bytes) {
  if (signature.size() != 2 * numberSize) return false;
  try {
    const OpenSSL::Key key = publicKeyOf(publicKey);
    auto number = [&](size_t from) { return BN_bin2bn(OpenSSL::bytes(signature) + from, int(numberSize), nullptr); };
    const Signature both(ECDSA_SIG_new());
    ECDSA_SIG_set0(both.get(), number(0), number(numberSize));
    const std::string der = OpenSSL::encoded<const ECDSA_SIG>(i2d_ECDSA_SIG, both.get());
    const Digesting digesting(EVP_MD_CTX_new());
    OpenSSL::check(EVP_DigestVerifyInit(digesting.get(), nullptr, EVP_sha256(), nullptr, key.get()) == 1 &&
                       EVP_DigestVerify(digesting.get(), OpenSSL::bytes(der), der.size(), OpenSSL::bytes(bytes),
                                        bytes.size()) == 1,
                   "The signature is another's");
    return true;
  } catch (const CryptoError&) {
    return false;
  }
}

}  // namespace System
