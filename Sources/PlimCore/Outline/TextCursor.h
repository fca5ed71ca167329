#pragma once

#include <optional>
#include <string>

namespace PlimCore {

/// A text of many lines, in parts, as its cursor or selection parts it.
struct TextCursor {
  std::string before;
  std::string selected;
  std::string behind;
  std::string sheet = {};  ///< of a spreadsheet's cell, which has no parts

  /// Where the cursor is, in words that fit no other place: an end of the text, or the line with what is selected.
  /// Missing when there is no text but the selected one.
  std::optional<std::string> place() const;
  bool isAtEnd() const { return selected.empty() && behind.empty() && !before.empty(); }
  /// Whether what is typed at the end of the text begins a line.
  bool beginsLine() const { return isAtEnd() && before.ends_with('\n'); }

  bool operator==(const TextCursor&) const = default;
};

}  // namespace PlimCore
