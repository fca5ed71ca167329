#pragma once

#include <cstddef>
#include <string>
#include <string_view>

/// Cryptography by published standards. Bytes travel in std::string; any thread may call. Random bytes come from
/// Base/Random.h; secrets are compared and wiped by Base/Text/Coding.h.
namespace System {

enum class Hash { md5, sha1, sha256, sha512 };

std::string digest(Hash hash, std::string_view bytes);
inline std::string sha256(std::string_view bytes) { return digest(Hash::sha256, bytes); }

/// HMAC (RFC 2104); any length of key, also none.
std::string hmac(Hash hash, std::string_view key, std::string_view message);

/// `count` bytes by HKDF with SHA-256 (RFC 5869), at most 8160.
std::string hkdf(std::string_view secret, std::string_view info, size_t count, std::string_view salt = {});
/// Its two halves.
std::string hkdfExtract(std::string_view salt, std::string_view secret);
std::string hkdfExpand(std::string_view key, std::string_view info, size_t count);

}  // namespace System
