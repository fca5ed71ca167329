#pragma once

#include <algorithm>
#include <string>
#include <string_view>

/// Bytes of texts whose form is fixed in ASCII: keys, labels, commands. What people write is measured by Text.h.
namespace Base::ASCII {

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool isUpper(char c) { return c >= 'A' && c <= 'Z'; }
constexpr bool isLower(char c) { return c >= 'a' && c <= 'z'; }
constexpr bool isLetter(char c) { return isUpper(c) || isLower(c); }
constexpr bool isHexDigit(char c) { return isDigit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }
constexpr bool isBlank(char c) { return c == ' ' || c == '\t'; }
constexpr bool isSpace(char c) { return isBlank(c) || c == '\n' || c == '\r'; }
constexpr bool isQuote(char c) { return c == '"' || c == '\'' || c == '`'; }

constexpr char lower(char c) { return isUpper(c) ? static_cast<char>(c - 'A' + 'a') : c; }
inline std::string lower(std::string_view text) {
  std::string out(text);
  std::ranges::transform(out, out.begin(), [](char c) { return lower(c); });
  return out;
}

/// At most so many bytes before a place.
constexpr std::string_view before(std::string_view text, size_t at, size_t most) {
  const size_t count = std::min(at, most);
  return text.substr(at - count, count);
}

}  // namespace Base::ASCII
