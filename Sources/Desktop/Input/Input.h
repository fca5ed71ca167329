#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Desktop/Geometry.h"

namespace Desktop {

enum class Button { left, right, middle };

/// The modifier bits of a key event.
namespace Modifier {
inline constexpr uint64_t shift = 0x20000;
inline constexpr uint64_t control = 0x40000;
inline constexpr uint64_t option = 0x80000;
inline constexpr uint64_t command = 0x100000;   ///< the same key as control here
inline constexpr uint64_t function = 0x800000;  ///< no key here
}  // namespace Modifier

/// A keyboard shortcut for the whole desktop.
struct HotKey {
  int id = 0;  ///< its number in the system's table
  bool enabled = false;
  uint16_t keyCode = 0;  ///< what `key` takes
  uint64_t modifiers = 0;
  bool operator==(const HotKey&) const = default;
};

/// Who gets keys now.
struct Keyboard {
  uint32_t focus = 0;   ///< for the display server: a window, which may lie within that of a program
  uint32_t window = 0;  ///< the active window in which it lies; 0 when it lies in none, as while another gets active
  bool held = false;    ///< a program takes all keys for itself, as for an open menu
  bool operator==(const Keyboard&) const = default;
};

/// Makes pointer and keyboard events as if they came from the person's own devices. Any thread; calls do not mix. Each
/// returns when the display server has all of its events, and answers false when it did not take them.
class Input {
 public:
  /// How a scroll is turned into the steps of a wheel.
  enum class Scroll {
    whole,  ///< a scroll of its own: the nearest number of steps, at least one in a direction that is not 0
    part,   ///< one of many in a movement: what is left of a step counts for the next
  };

  virtual ~Input() = default;

  /// Whether events can be made here.
  virtual bool allowed() = 0;

  virtual bool move(Point to) = 0;
  /// Moves there first, and presses nothing when the pointer does not get there: a display server keeps it on what its
  /// monitors show. `count` is 2 for the second press of a double click. A press with count 1 waits as long as programs
  /// would take it for the second of a double click.
  virtual bool button(Point at, Button button, bool down, int count) = 0;
  /// In pixels; positive amounts show what lies below and to the right. Moves to `at` first where given, as a press
  /// does.
  virtual bool scroll(std::optional<Point> at, double dx, double dy, Scroll how) = 0;

  /// A key by its code in the system's table (0 is the "a" key) with the modifiers that count for it: those not held
  /// yet are pressed before it and let go with it. A code without a key does nothing.
  virtual bool key(uint16_t code, bool down, uint64_t modifiers) = 0;
  /// Waits, for a moment at most, until the program that has the keyboard has dealt with all that was sent to it: what
  /// a key brings up is there then, and keys go to what was clicked.
  virtual void settle() {}
  /// Where an input method is on, the keyboard leaves its field for a moment: a syllable that the person is composing
  /// there is kept so, and would be lost with the next text.
  virtual void keepComposed() {}
  /// Types exactly this text, whatever the keyboard's layout, input method, Caps Lock or held Shift. Line feed, tab and
  /// backspace are the keys. The end of a text is left where the call is stopped meanwhile.
  virtual bool type(std::string_view text) = 0;

  virtual Keyboard keyboard() { return {}; }
  /// Presses a key as long as the keyboard is there; false when it has gone elsewhere, and nothing was sent.
  virtual bool keyAt(const Keyboard& /*there*/, uint16_t code, uint64_t modifiers) {
    return key(code, true, modifiers);
  }
  /// Types as long as the keyboard is there, and answers how many bytes of the text went in. Nothing goes anywhere
  /// else, whatever the person does meanwhile.
  virtual size_t typeAt(const Keyboard& /*there*/, std::string_view text) { return type(text) ? text.size() : 0; }

  /// From now on what the person types on their own keyboards does not go into `window`: the first key brings `home` to
  /// the front, and all go in there. Until they click into it, or until the next call. Without `home` it is not known
  /// yet whose the window is, and the first key waits for the next call about it, for a moment at most. So it does
  /// after the first call for each window that comes up while they type. With 0 for the window they may go into `home`.
  virtual void keepOut(uint32_t /*window*/, uint32_t /*home*/) {}

  /// Gets the keyboard ready for a text that will be typed in pieces, so that each costs no preparation of its own.
  /// Hold on to the answer until the last piece is typed.
  [[nodiscard]] virtual std::shared_ptr<const void> prepare(std::string_view text) = 0;

  /// Where the pointer is; missing without a display.
  virtual std::optional<Point> pointer() = 0;
  /// The shortcuts that the system knows by number, with those that this desktop has enabled.
  virtual std::vector<HotKey> hotKeys() = 0;
};

std::unique_ptr<Input> makeInput();

}  // namespace Desktop
