#pragma once

#include <optional>
#include <string>
#include <string_view>

/// Bytes written as text. Bytes travel in std::string.
namespace Base {

std::string hex(std::string_view bytes);  ///< lower case
std::optional<std::string> fromHex(std::string_view text);

std::string base64(std::string_view bytes);  ///< with padding, without line breaks
/// Strict: the standard alphabet with padding, nothing else.
std::optional<std::string> fromBase64(std::string_view text);
std::string base64URL(std::string_view bytes);  ///< "-" and "_", without padding
std::optional<std::string> fromBase64URL(std::string_view text);

/// Percent-encodes every byte but letters, digits and "-._~" and those in `plain`.
std::string percentEncoded(std::string_view text, std::string_view plain = {});
/// Nothing when a "%" has no two hexadecimal digits behind it or the result is no UTF-8.
std::optional<std::string> percentDecoded(std::string_view text);

/// Sees every byte of both texts, whatever they hold; only their lengths show.
bool sameInConstantTime(std::string_view a, std::string_view b);

/// Overwrites the text's memory before it is let go.
void wipe(std::string& secret);

}  // namespace Base
