#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace System {

/// Keys or bytes that do not fit, and boxes that were changed; the message is a whole sentence and tells no secret.
struct CryptoError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// Encrypts with AES-GCM under a key of 16, 24 or 32 bytes. The box is a fresh nonce (12 bytes), the encrypted bytes
/// and a tag (16 bytes). `beside` is not in it, but has to be the same again to open it.
std::string aesSeal(std::string_view key, std::string_view plain, std::string_view beside = {});
/// Throws CryptoError when the key is another or a byte was changed.
std::string aesOpen(std::string_view key, std::string_view box, std::string_view beside = {});

/// The same with a nonce of the caller's, which must never be used again with this key. The box is without it.
std::string aesSealWith(std::string_view key, std::string_view nonce, std::string_view plain, std::string_view beside);
std::string aesOpenWith(std::string_view key, std::string_view nonce, std::string_view box, std::string_view beside);

}  // namespace System
