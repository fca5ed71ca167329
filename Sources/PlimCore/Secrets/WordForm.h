#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"

namespace PlimCore {

/// How a word looks from afar: how long it is, and whether it has capitals, small letters, figures and others.
struct WordForm {
  size_t length = 0;
  uint8_t kinds = 0;

  static WordForm of(std::string_view word);
  /// The words of these forms in a text that has so many of one form that they may be guesses: whoever covered the
  /// right one alone would tell which it is.
  static std::vector<Base::Range> crowds(std::string_view text, std::span<const WordForm> forms);
  /// All that could be a value of one of these forms, also with a few characters more or less: where it is covered,
  /// nobody can tell the value from a guess. `isRead` from a picture, where figures may be taken for letters.
  static std::vector<Base::Range> alike(std::string_view text, std::span<const WordForm> forms, bool isRead = false);

  auto operator<=>(const WordForm&) const = default;
};

}  // namespace PlimCore
