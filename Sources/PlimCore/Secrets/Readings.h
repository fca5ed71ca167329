#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"

namespace PlimCore {

/// Parts of a text as they read without their escapes, codes or line breaks, each on lines of its own.
class Reading {
 public:
  const std::string& text() const { return text_; }
  /// Where a stretch of the reading stands in the text it was made of.
  Base::Range original(Base::Range range) const;

  void reserve(size_t size) { text_.reserve(size); }
  /// Adds a stretch of the original as it is.
  void copy(std::string_view original, Base::Range range);
  /// Adds what a stretch of the original stands for.
  void put(std::string_view meaning, Base::Range range);
  /// Sets the next stretch apart by an empty line.
  void endPart() { put("\n\n", {lastEnd_, lastEnd_}); }

 private:
  struct Piece {
    size_t at;  ///< in the reading
    Base::Range original;
  };
  const Piece& pieceAt(size_t at) const;

  std::string text_;
  std::vector<Piece> pieces_;
  size_t lastEnd_ = 0;
};

namespace Readings {

/// The lines with escapes as JSON and most languages write them: \" \\ \/ \n \u0041.
Reading unescaped(std::string_view text);
/// The words with characters as addresses write them: %40.
Reading decoded(std::string_view text);
/// The words that are another text in Base64, as letters and settings have them.
Reading unpacked(std::string_view text);
enum class Join {
  keys,  ///< only what looks like parts of a key
  words
};
/// The last word of each full line with the first of the next, as they stood before a window or a letter broke them
/// apart.
Reading joined(std::string_view text, Join join = Join::keys);

/// The end of the text before a line break, without the mark that a letter or a shell puts before a break of its own.
size_t lineEnd(std::string_view text, size_t lineBreak);
/// Where the text of a line begins: behind blanks, the marks of a quoted letter, the frame of a box.
size_t lineBegin(std::string_view text, size_t at);

}  // namespace Readings

}  // namespace PlimCore
