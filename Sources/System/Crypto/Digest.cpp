#include "System/Crypto/Digest.h"

#include <openssl/hmac.h>

#include "System/Crypto/OpenSSL.h"

namespace System {
namespace {

const EVP_MD* algorithm(Hash hash) {
  switch (hash) {
    case Hash::md5:
      return EVP_md5();
    case Hash::sha1:
      return EVP_sha1();
    case Hash::sha256:
      return EVP_sha256();
    case Hash::sha512:
      return EVP_sha512();
  }
  return nullptr;
}

}  // namespace

std::string digest(Hash hash, std::string_view bytes) {
  std::string result(EVP_MD_get_size(algorithm(hash)), '\0');
  OpenSSL::check(
      EVP_Digest(OpenSSL::bytes(bytes), bytes.size(), OpenSSL::bytes(result), nullptr, algorithm(hash), nullptr) == 1,
      "A digest cannot be made");
  return result;
}

std::string hmac(Hash hash, std::string_view key, std::string_view message) {
  std::string result(EVP_MD_get_size(algorithm(hash)), '\0');
  OpenSSL::check(HMAC(algorithm(hash), OpenSSL::bytes(key), int(key.size()), OpenSSL::bytes(message), message.size(),
                      OpenSSL::bytes(result), nullptr) != nullptr,
                 "A message cannot be authenticated");
  return result;
}

std::string hkdfExtract(std::string_view salt, std::string_view secret) { return hmac(Hash::sha256, salt, secret); }

std::string hkdfExpand(std::string_view key, std::string_view info, size_t count) {
  constexpr size_t block = 32, most = 255 * block;
  OpenSSL::check(count <= most, "So many bytes cannot be derived from one secret");
  std::string result, last;
  for (char number = 1; result.size() < count; number++) {
    last = hmac(Hash::sha256, key, last + std::string(info) + number);
    result += last;
  }
  result.resize(count);
  return result;
}

std::string hkdf(std::string_view secret, std::string_view info, size_t count, std::string_view salt) {
  return hkdfExpand(hkdfExtract(salt, secret), info, count);
}

}  // namespace System
