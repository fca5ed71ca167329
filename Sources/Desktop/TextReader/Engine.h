#pragma once

#include "Desktop/Picture.h"
#include "Desktop/TextReader/Lines.h"

namespace Desktop {

/// One recogniser of text. Loading it takes a fifth of a second. For one thread at a time.
class TextEngine {
 public:
  /// `language` as the recogniser names it, several joined by "+". Throws std::runtime_error when it has no data.
  explicit TextEngine(const std::string& language);
  ~TextEngine();

  /// The words of black text on white, their boxes in pixels of the picture. Throws std::runtime_error.
  std::vector<ReadWord> read(const Picture& picture);

 private:
  struct Handle;
  std::unique_ptr<Handle> handle_;
};

}  // namespace Desktop
