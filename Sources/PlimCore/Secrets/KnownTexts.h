#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"
#include "PlimCore/Secrets/Beginnings.h"
#include "PlimCore/Secrets/LooseTexts.h"

namespace PlimCore {

/// Finds secrets in texts without holding one. Of each it knows the length, a 64-bit hash and two 16-bit marks of four
/// bytes, and the same of how it looks in a picture; all are salted and mean nothing to another process.
class KnownTexts {
 public:
  struct Form {
    uint16_t mark = 0;    ///< of the first four bytes
    uint16_t middle = 0;  ///< of four in the middle, as many texts begin alike
    uint32_t count = 0;   ///< bytes of the text
    uint64_t hash = 0;
    bool anywhere = false;  ///< also inside of a longer word
    bool isPart = false;    ///< of a value, so that the word around it may be more of it
    auto operator<=>(const Form&) const = default;
  };
  struct Entry {
    Form exact, looks;
    auto operator<=>(const Entry&) const = default;
  };

  /// Texts of at least four bytes can be found.
  static constexpr size_t shortest = Beginnings::length;
  static Entry entry(std::string_view text, uint64_t salt);
  /// The texts by which a value is found: itself, and those of its lines that can be told from any other text, as a
  /// part of a key shows in a terminal too.
  static std::vector<std::string> parts(const std::string& value);
  /// Finds a value that an agent has put somewhere, also inside of a longer word, or a part of it with the word around
  /// it.
  static Entry piece(std::string_view text, uint64_t salt, bool isPart);

  /// `loose`: those that are found also as programs write them in their own way.
  KnownTexts(const std::vector<Entry>& entries, uint64_t salt, const std::vector<LooseTexts::Form>& loose = {});

  bool isEmpty() const { return exact_.forms.empty(); }
  bool holds(std::string_view text) const;

  struct Found {
    Base::Range range;
    std::optional<std::string> whole;  ///< the text in one piece, where a line break stands in it
  };
  /// Where known texts stand; of two at one place the longer. One that lies inside of a longer word is not meant,
  /// unless it is long and neither a word nor a number, and one of a few characters only counts when it stands alone. A
  /// narrow window or a letter may have broken one over lines.
  std::vector<Found> find(std::string_view text) const;
  /// The same for a line read in a picture, where letters of like looks are taken for each other.
  std::vector<Found> findRead(std::string_view line) const;

  /// Where programs have written one in their own way, and where one stands as it is.
  std::vector<Base::Range> findLoose(std::string_view text) const { return loose_.find(text); }

 private:
  struct Table {
    Beginnings beginnings;
    std::vector<Form> forms;  ///< in order
  };

  struct Match {
    size_t length = 0;
    bool isPart = false;
  };
  /// The longest known text that begins there, if any. `form` is what the table's hashes are made of, `text` what it
  /// stands for.
  static Base::Range rangeOf(std::string_view text, size_t at, const Match& match);
  Match matching(const Table& table, std::string_view text, std::string_view form, size_t at) const;
  /// The known text with that mark that begins there and goes on behind the next line break.
  std::optional<Found> broken(std::string_view text, size_t at, uint16_t mark) const;
  /// Those that have less than their mark before a line break.
  void findAtLineEnds(std::string_view text, std::vector<Found>& into) const;

  const uint64_t salt_;
  Table exact_, looks_;
  LooseTexts loose_;
  size_t longest_ = 0;  ///< bytes of the longest that can be broken over lines
};

}  // namespace PlimCore
