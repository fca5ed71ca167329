#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"

namespace PlimCore {

/// Finds secrets in texts without holding one. Of each it knows the length, a 64-bit hash and a 16-bit mark of its
/// first bytes, the last two also of how it looks in a picture; all are salted and mean nothing to another process.
class KnownTexts {
 public:
  struct Entry {
    uint64_t hash = 0, looks = 0;
    uint32_t count = 0;  ///< bytes of the text
    uint16_t mark = 0, looksMark = 0;
    auto operator<=>(const Entry&) const = default;
  };

  /// Texts of at least four bytes can be found.
  static constexpr size_t shortest = 4;
  static Entry entry(std::string_view text, uint64_t salt);

  KnownTexts(std::vector<Entry> entries, uint64_t salt);

  bool isEmpty() const { return exact_.slots.empty(); }
  bool holds(std::string_view text) const;

  /// Where known texts stand, in order and without overlaps; of two at one place the longer. One that lies inside of a
  /// longer word is not meant, and one of a few characters only counts when it stands alone.
  std::vector<Base::Range> ranges(std::string_view text) const { return ranges(exact_, text, text); }
  /// The same for text read in a picture, where letters of like looks are taken for each other.
  std::vector<Base::Range> rangesRead(std::string_view text) const;

 private:
  struct Slot {
    uint16_t mark;
    uint32_t count;
    uint64_t hash;
    auto operator<=>(const Slot&) const = default;
  };
  struct Table {
    std::array<uint64_t, 1024> marks{};  ///< a bit for each mark that a slot has
    std::vector<Slot> slots;             ///< in order
    void add(const Slot& slot);
    void close();
  };

  /// The length of the longest known text that begins there, 0 when there is none.
  size_t matching(const Table& table, std::string_view text, std::string_view form, size_t at, uint16_t mark) const;
  std::vector<Base::Range> ranges(const Table& table, std::string_view text, std::string_view form) const;

  const uint64_t salt_;
  Table exact_, looks_;
};

}  // namespace PlimCore
