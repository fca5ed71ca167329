#include "System/Crypto/Seal.h"

#include <openssl/err.h>

#include "Base/Random.h"
#include "System/Crypto/OpenSSL.h"

namespace System {

void OpenSSL::fail(std::string_view what) {
  const char* reason = ERR_reason_error_string(ERR_peek_last_error());
  ERR_clear_error();
  throw CryptoError(reason ? std::string(what) + ": " + reason : std::string(what));
}

namespace {

using CipherContext = OpenSSL::Owned<EVP_CIPHER_CTX, EVP_CIPHER_CTX_free>;
constexpr size_t nonceBytes = 12, tagSize = 16;

const EVP_CIPHER* cipher(std::string_view key) {
  switch (key.size()) {
    case 16:
      return EVP_aes_128_gcm();
    case 24:
      return EVP_aes_192_gcm();
    case 32:
      return EVP_aes_256_gcm();
  }
  throw CryptoError("A key for AES has 16, 24 or 32 bytes");
}

/// Runs the bytes through the cipher, which is ready to take the tag or to give it.
std::string passed(EVP_CIPHER_CTX* context, std::string_view bytes, std::string_view beside, std::string_view what) {
  std::string result(bytes.size(), '\0');
  int count = 0;
  const bool good =
      (beside.empty() || EVP_CipherUpdate(context, nullptr, &count, OpenSSL::bytes(beside), int(beside.size())) == 1) &&
      (bytes.empty() ||
       EVP_CipherUpdate(context, OpenSSL::bytes(result), &count, OpenSSL::bytes(bytes), int(bytes.size())) == 1);
  unsigned char rest[EVP_MAX_BLOCK_LENGTH];
  OpenSSL::check(good && EVP_CipherFinal_ex(context, rest, &count) == 1, what);
  return result;
}

CipherContext started(std::string_view key, std::string_view nonce, bool sealing) {
  if (nonce.size() != nonceBytes) throw CryptoError("A nonce for AES-GCM has 12 bytes");
  CipherContext context(EVP_CIPHER_CTX_new());
  OpenSSL::check(
      EVP_CipherInit_ex(context.get(), cipher(key), nullptr, OpenSSL::bytes(key), OpenSSL::bytes(nonce), sealing) == 1,
      "The cipher cannot be used");
  return context;
}

}  // namespace

std::string aesSealWith(std::string_view key, std::string_view nonce, std::string_view plain, std::string_view beside) {
  const CipherContext context = started(key, nonce, true);
  std::string box = passed(context.get(), plain, beside, "The bytes cannot be sealed");
  std::string tag(tagSize, '\0');
  OpenSSL::check(EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_GET_TAG, int(tagSize), tag.data()) == 1,
                 "The bytes cannot be sealed");
  return box + tag;
}

std::string aesOpenWith(std::string_view key, std::string_view nonce, std::string_view box, std::string_view beside) {
  if (box.size() < tagSize) throw CryptoError("The sealed bytes are too short");
  const CipherContext context = started(key, nonce, false);
  std::string tag(box.substr(box.size() - tagSize));
  OpenSSL::check(EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_SET_TAG, int(tagSize), tag.data()) == 1,
                 "The sealed bytes cannot be opened");
  return passed(context.get(), box.substr(0, box.size() - tagSize), beside,
                "The sealed bytes were changed or belong to another key");
}

std::string aesSeal(std::string_view key, std::string_view plain, std::string_view beside) {
  const std::string nonce = Base::randomBytes(nonceBytes);
  return nonce + aesSealWith(key, nonce, plain, beside);
}

std::string aesOpen(std::string_view key, std::string_view box, std::string_view beside) {
  if (box.size() < nonceBytes + tagSize) throw CryptoError("The sealed bytes are too short");
  return aesOpenWith(key, box.substr(0, nonceBytes), box.substr(nonceBytes), beside);
}

}  // namespace System
