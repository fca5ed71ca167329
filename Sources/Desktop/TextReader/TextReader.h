#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Desktop/Geometry.h"

namespace Base {
class Timer;
}

namespace Desktop {

class Picture;

/// A line of text found in a picture. Boxes are in pixels of the picture.
struct TextLine {
  /// The place of one character, or of a few that could not be told apart.
  struct Mark {
    size_t from = 0;  ///< in bytes of the text
    size_t length = 0;
    Rectangle box;
  };

  /// The box of a part of the text, counted in bytes; missing when the part holds no mark.
  std::optional<Rectangle> boxOf(size_t from, size_t length) const;

  std::string text;
  Rectangle box;
  std::vector<Mark> marks;  ///< in the order of the text
};

/// Finds text in pictures. Any thread.
class TextReader {
 public:
  virtual ~TextReader() = default;
  /// `languages` are such as "en-US" and "ko-KR"; those that are not known count for nothing, unless none is. Throws
  /// std::runtime_error when the text could not be looked for; a picture without text gives no lines.
  virtual std::vector<TextLine> recognise(const Picture& picture, const std::vector<std::string>& languages) = 0;
};

/// Loads what it needs at first use, and lets go of it when it was not used for a few minutes.
std::unique_ptr<TextReader> makeTextReader(Base::Timer& timer);

}  // namespace Desktop
