#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace Desktop {

/// The plain text on the desktop's clipboard. Any thread.
class Clipboard {
 public:
  virtual ~Clipboard() = default;

  /// Asks the program that holds it, for a short time at most; missing when there is no text, or one that another
  /// program marked as a secret.
  virtual std::optional<std::string> text() = 0;
  /// The text is there for as long as this object lives and nobody copies anything else. A secret is marked so that
  /// clipboard histories leave it out.
  virtual void setText(std::string text, bool secret = false) = 0;
  /// Grows with each copy of any program, also of the same text and by `setText`; 0 without a display.
  virtual int64_t changeCount() = 0;
};

std::unique_ptr<Clipboard> makeClipboard();

}  // namespace Desktop
