#pragma once

#include <array>
#include <cstddef>
#include <string_view>

#include "Base/Text/Pattern.h"

namespace PlimCore {

/// The characters of which keys are made, with what may join their parts.
inline constexpr std::array<bool, 256> inRun = [] {
  std::array<bool, 256> is{};
  for (unsigned char c = '0'; c <= '9'; c++) is[c] = true;
  for (unsigned char c = 'a'; c <= 'z'; c++) is[c] = is[c - 'a' + 'A'] = true;
  for (unsigned char c : std::string_view("_-+/=.~")) is[c] = true;
  return is;
}();

constexpr bool isInRun(char c) { return inRun[static_cast<unsigned char>(c)]; }

/// Calls `visit` for each unbroken run of them that is at least so long. Of shorter ones it looks at few characters.
template <class Visit>
void eachRun(std::string_view text, size_t least, Visit visit) {
  auto isIn = [&](size_t at) { return isInRun(text[at]); };
  for (size_t from = 0; from + least <= text.size();) {
    size_t start = from + least;
    while (start > from && isIn(start - 1)) start--;
    if (start > from) {
      from = start;
      continue;
    }
    size_t to = from + least;
    while (to < text.size() && isIn(to)) to++;
    visit(Base::Range{from, to});
    from = to + 1;
  }
}

}  // namespace PlimCore
