#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace Desktop {

class Apps;

/// The plain text on the desktop's clipboard. Any thread.
class Clipboard {
 public:
  /// What goes with a text of our own.
  struct With {
    bool secret = false;                            ///< marked so that clipboard histories leave it out
    std::optional<std::string> note = {};           ///< for `note`
    std::function<bool(int32_t pid)> mayHave = {};  ///< the programs that get it; all where it is missing
  };
  /// When another program copied something, and which: 0 when nobody can tell. What a program without a window holds,
  /// or one that shows nothing but panels, as a clipboard history does once the other has quit, counts as copied by the
  /// one before it, unless it keeps passwords itself.
  struct Copy {
    int32_t pid = 0;
    double at = 0;            ///< on the monotonic clock
    bool isPassword = false;  ///< the program is one for passwords; it may have quit since
    bool isKept = false;      ///< by `keepCopy`, and no clipboard history has brought it back since
  };
  /// What is selected with the pointer is there to be pasted too, with the middle button.
  enum class Selection { copied, selected };

  virtual ~Clipboard() = default;

  /// Asks the program that holds it, for a short time at most; missing when there is no text, or a
  /// secret one.
  virtual std::optional<std::string> text(Selection of) = 0;
  std::optional<std::string> text() { return text(Selection::copied); }
  /// The text is there for as long as this object lives and nobody copies anything else.
  virtual void setText(std::string text, With with) = 0;
  void setText(std::string text) { setText(std::move(text), With()); }
  /// Takes over what another program copied, in each of its forms: `mayHave` tells who gets it from then on, and
  /// `lastCopy` still whose it is. Nothing is there any more where that program does not give it.
  virtual void keepCopy(std::function<bool(int32_t pid)> mayHave) = 0;
  /// What went with the text that is there now; missing when that is another program's, or had none.
  virtual std::optional<std::string> note() = 0;
  /// How often that program has taken a text of ours; missing while another program's is there.
  virtual std::optional<int64_t> takes(int32_t pid) = 0;
  /// The last copy of another program; missing when it was none's since this object began.
  virtual std::optional<Copy> lastCopy(Selection of) = 0;
  /// Grows with each copy of any program, also of the same text and by `setText`; 0 without a display.
  virtual int64_t changeCount() = 0;
};

/// `apps` tells which programs are for passwords, and outlives it; without it none is.
std::unique_ptr<Clipboard> makeClipboard(Apps* apps = nullptr);

}  // namespace Desktop
