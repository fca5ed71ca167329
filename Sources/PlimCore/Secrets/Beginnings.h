#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace PlimCore {

/// Tells by four bytes whether one of many texts may begin at a place, so that a long text is passed over quickly.
class Beginnings {
 public:
  static constexpr size_t length = 4;

  /// With `anyCase` the letters of the Latin alphabet are taken as equal in both cases, and some signs with them.
  constexpr explicit Beginnings(uint32_t salt = 0, bool anyCase = false)
      : salt_(salt), fold_(anyCase ? 0x20202020u : 0) {}

  /// The text has four bytes at least.
  constexpr void add(std::string_view text) {
    uint32_t four = 0;
    for (size_t at = length; at > 0; at--) four = four << 8 | static_cast<unsigned char>(text[at - 1]);
    addMark(markOf(four));
  }
  constexpr void addMark(uint16_t mark) { bits_[mark / 64] |= uint64_t{1} << mark % 64; }

  uint16_t markAt(const char* four) const {
    uint32_t bytes;
    std::memcpy(&bytes, four, sizeof bytes);
    return markOf(bytes);
  }
  bool has(uint16_t mark) const { return bits_[mark / 64] >> mark % 64 & 1; }

  /// The next place from there on where one may begin; the text's length when there is none.
  size_t next(std::string_view text, size_t from) const {
    // Four places at a time; eight bytes hold what they begin with.
    for (; from + 8 <= text.size(); from += 4) {
      uint64_t bytes;
      std::memcpy(&bytes, text.data() + from, sizeof bytes);
      const bool a = has(markOf(static_cast<uint32_t>(bytes))), b = has(markOf(static_cast<uint32_t>(bytes >> 8))),
                 c = has(markOf(static_cast<uint32_t>(bytes >> 16))),
                 d = has(markOf(static_cast<uint32_t>(bytes >> 24)));
      if (a | b | c | d) return from + (a ? 0 : b ? 1 : c ? 2 : 3);
    }
    for (; from + length <= text.size(); from++) {
      if (has(markAt(text.data() + from))) return from;
    }
    return text.size();
  }

 private:
  constexpr uint16_t markOf(uint32_t four) const {
    return static_cast<uint16_t>((((four | fold_) ^ salt_) * 0x9E3779B1u) >> 16);
  }

  uint32_t salt_, fold_;
  std::array<uint64_t, 1024> bits_{};
};

}  // namespace PlimCore
