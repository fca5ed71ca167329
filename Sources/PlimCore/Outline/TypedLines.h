#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace PlimCore {

/// A line of a typed text that came out as another one, as in an editor that indents or closes brackets by itself.
struct OtherLine {
  size_t number = 1;  ///< of the typed text, counted from 1
  std::string typed;
  std::string made;

  bool operator==(const OtherLine&) const = default;
};

/// Compares a field of several lines before and after a text was typed into it, at the caret or in place of what was
/// selected. Missing where what is new there is what was typed, sign for sign: only curly quotes count as plain ones,
/// and blanks at the end of a line do not count at all.
std::optional<OtherLine> otherLine(std::string_view before, std::string_view after, std::string_view typed);

/// Whether the text holds the typed one so, where nobody knows what stood there before, as on the screen of a terminal.
bool holdsLines(std::string_view text, std::string_view typed);

}  // namespace PlimCore
