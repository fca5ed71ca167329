#include "Base/Text/Coding.h"

#include <array>
#include <cstdint>
#include <cstring>

#include "Base/Text/Text.h"

namespace Base {
namespace {

constexpr std::string_view standard = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::string_view urlSafe = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

/// The two characters for each 12 bits.
using Pairs = std::array<std::array<char, 2>, 4096>;

constexpr Pairs pairsOf(std::string_view alphabet) {
  Pairs pairs{};
  for (size_t bits = 0; bits < pairs.size(); bits++) pairs[bits] = {alphabet[bits >> 6], alphabet[bits & 63]};
  return pairs;
}

std::string encode(std::string_view bytes, const Pairs& pairs, bool pad) {
  const size_t whole = bytes.size() / 3, rest = bytes.size() % 3;
  std::string out((bytes.size() + 2) / 3 * 4, '=');
  auto byte = [&](size_t at) { return at < bytes.size() ? static_cast<unsigned char>(bytes[at]) : uint32_t{0}; };
  auto put = [&](size_t group, size_t count) {
    const uint32_t bits = byte(3 * group) << 16 | byte(3 * group + 1) << 8 | byte(3 * group + 2);
    std::memcpy(&out[4 * group], pairs[bits >> 12].data(), 2);
    std::memcpy(&out[4 * group + 2], pairs[bits & 4095].data(), count - 2);
  };
  for (size_t group = 0; group < whole; group++) put(group, 4);
  if (rest > 0) put(whole, rest + 1);
  if (rest > 0 && !pad) out.resize(out.size() - (3 - rest));
  return out;
}

/// The bits of each character, negative for those of no alphabet.
using Values = std::array<int32_t, 256>;

constexpr Values valuesOf(std::string_view alphabet) {
  Values values{};
  values.fill(-1);
  for (size_t i = 0; i < alphabet.size(); i++)
    values[static_cast<unsigned char>(alphabet[i])] = static_cast<int32_t>(i);
  return values;
}

std::optional<std::string> decode(std::string_view text, const Values& values) {
  const size_t whole = text.size() / 4, rest = text.size() % 4;
  if (rest == 1) return std::nullopt;
  std::string out(text.size() * 3 / 4, '\0');
  auto value = [&](size_t at) { return at < text.size() ? values[static_cast<unsigned char>(text[at])] : 0; };
  auto take = [&](size_t group, size_t count) {
    const int32_t bits =
        value(4 * group) << 18 | value(4 * group + 1) << 12 | value(4 * group + 2) << 6 | value(4 * group + 3);
    for (size_t at = 0; at < count; at++) out[3 * group + at] = static_cast<char>(bits >> (16 - 8 * at) & 0xFF);
    return bits;
  };
  int32_t wrong = 0;  // negative after a character that does not belong there
  for (size_t group = 0; group < whole; group++) wrong |= take(group, 3);
  if (rest > 0) {
    const int32_t bits = take(whole, rest - 1);
    wrong |= bits;
    if (bits & (rest == 2 ? 0xFFFF : 0xFF)) return std::nullopt;  // more bits than bytes
  }
  if (wrong < 0) return std::nullopt;
  return out;
}

int hexValue(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

}  // namespace

std::string hex(std::string_view bytes) {
  constexpr std::string_view digits = "0123456789abcdef";
  std::string out;
  out.reserve(bytes.size() * 2);
  for (unsigned char c : bytes) {
    out += digits[c >> 4];
    out += digits[c & 15];
  }
  return out;
}

std::optional<std::string> fromHex(std::string_view text) {
  if (text.size() % 2) return std::nullopt;
  std::string out;
  for (size_t i = 0; i < text.size(); i += 2) {
    int high = hexValue(text[i]), low = hexValue(text[i + 1]);
    if (high < 0 || low < 0) return std::nullopt;
    out += static_cast<char>(high << 4 | low);
  }
  return out;
}

std::string base64(std::string_view bytes) {
  static constexpr Pairs pairs = pairsOf(standard);
  return encode(bytes, pairs, true);
}

std::optional<std::string> fromBase64(std::string_view text) {
  static constexpr Values values = valuesOf(standard);
  if (text.size() % 4) return std::nullopt;
  if (text.ends_with("==")) {
    text.remove_suffix(2);
  } else if (text.ends_with('=')) {
    text.remove_suffix(1);
  }
  return decode(text, values);
}

std::string base64URL(std::string_view bytes) {
  static constexpr Pairs pairs = pairsOf(urlSafe);
  return encode(bytes, pairs, false);
}

std::optional<std::string> fromBase64URL(std::string_view text) {
  static constexpr Values values = valuesOf(urlSafe);
  return decode(text, values);
}

std::string percentEncoded(std::string_view text, std::string_view plain) {
  constexpr std::string_view digits = "0123456789ABCDEF";
  std::string out;
  for (unsigned char c : text) {
    bool keeps = (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                 std::string_view("-._~").find(static_cast<char>(c)) != std::string_view::npos ||
                 plain.find(static_cast<char>(c)) != std::string_view::npos;
    if (keeps) {
      out += static_cast<char>(c);
    } else {
      out += {'%', digits[c >> 4], digits[c & 15]};
    }
  }
  return out;
}

std::optional<std::string> percentDecoded(std::string_view text) {
  std::string out;
  for (size_t i = 0; i < text.size(); i++) {
    if (text[i] != '%') {
      out += text[i];
      continue;
    }
    int high = i + 2 < text.size() ? hexValue(text[i + 1]) : -1, low = high < 0 ? -1 : hexValue(text[i + 2]);
    if (high < 0 || low < 0) return std::nullopt;
    out += static_cast<char>(high << 4 | low);
    i += 2;
  }
  if (!isValidUTF8(out)) return std::nullopt;
  return out;
}

bool sameInConstantTime(std::string_view a, std::string_view b) {
  if (a.size() != b.size()) return false;
  unsigned char difference = 0;
  for (size_t i = 0; i < a.size(); i++) difference |= static_cast<unsigned char>(a[i] ^ b[i]);
  return difference == 0;
}

void wipe(std::string& secret) {
  explicit_bzero(secret.data(), secret.size());
  secret.clear();
}

}  // namespace Base
