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
  /// The place of one character.
  struct Mark {
    size_t from = 0;  ///< in bytes of the text
    size_t length = 0;
    Rectangle box;
  };

  /// The box of a part of the text, counted in bytes; missing where the places of its characters are not known well,
  /// and only the whole line's box is sure to cover it.
  std::optional<Rectangle> boxOf(size_t from, size_t length) const;

  std::string text;
  Rectangle box;
  std::vector<Mark> marks;    ///< in the order of the text
  std::vector<size_t> tears;  ///< in bytes of the text: characters on both sides of these have doubtful places
};

/// Finds text in pictures. Any thread.
class TextReader {
 public:
  virtual ~TextReader() = default;
  /// The lines from top to bottom, none in a picture without text. `languages` are such as "en-US" and "ko-KR". Throws
  /// std::runtime_error when the text could not be looked for; its message is a part of a sentence.
  virtual std::vector<TextLine> recognise(const Picture& picture, const std::vector<std::string>& languages) = 0;
};

/// Loads what it needs at first use, and lets go of it when it was not used for a minute.
std::unique_ptr<TextReader> makeTextReader(Base::Timer& timer);

}  // namespace Desktop
