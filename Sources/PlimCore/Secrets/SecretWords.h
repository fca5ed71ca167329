#pragma once

#include <cstddef>
#include <string_view>

namespace PlimCore {

/// What speaks in the text of a key, and in the text near it.
namespace SecretWords {

/// The share of the letters that belong to words, as names have them and keys do not.
double wordShare(std::string_view run);
/// The share of all characters that no word explains, signs too: much of a key, little of a path or an expression.
double randomShare(std::string_view run);
/// The letters and figures that belong to no word.
size_t withoutWords(std::string_view run);
/// It names a secret: "token", "api_key", "비밀번호".
bool nameSecret(std::string_view text);
/// A label or variable that holds a secret: those, and whatever ends in "key" but for a public one.
bool isSecretLabel(std::string_view label);
/// A label of a field that a secret goes into: "New password", but neither "Password strength" nor "Tokens used".
bool isSecretFieldLabel(std::string_view label);
/// A label of something's number or mark, which everybody may know: "id", "playlistId", "etag".
bool isIDLabel(std::string_view label);
/// It names a sum over other data, which looks like a key and is none: "sha256", "commit", "etag".
bool nameDigest(std::string_view text);

}  // namespace SecretWords

}  // namespace PlimCore
