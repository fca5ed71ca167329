#pragma once

#include <map>

#include "Desktop/Input/KeyMap.h"
#include "Desktop/X11/Trace.h"

namespace Desktop {

/// Types any character: keys that the person does not need are lent to the characters of a text and given back when it
/// has arrived. A lent key says its character whatever layout or input method is on, and also with Shift held.
///
/// While keys are lent any program can read which characters a text has, though not their order. Not for several
/// threads at once.
class LentKeys {
 public:
  /// Whether that key is lent now.
  static bool isLent(const KeyMap::Key& key);

  /// Gives back what a process lent that is gone.
  void tidy(X11::Connection& x);

  /// Sees to it that the text can be typed from its beginning on, and answers how far: all of it when it has no more
  /// different characters than there are keys to lend. 0 when the server does not answer. Waits where keys have to say
  /// something else than a moment ago.
  size_t lend(X11::Connection& x, std::u32string_view text);
  /// The key of a character that is ready.
  uint8_t keyOf(char32_t character) const { return keys_.at(character); }
  /// To be told after each text.
  void typed(X11::Connection& x);

  bool any() const { return !keys_.empty(); }
  /// Whether the keys can be given back: a program looks up what a key says when it comes to read it, and not every one
  /// tells how far it is. Waits that long at most.
  bool hasBeenRead(X11::Connection& x, std::chrono::steady_clock::duration patience) const;
  /// Waits until all has been read, for some seconds at most.
  void giveBack(X11::Connection& x);
  /// For a server that is gone.
  void forget();

 private:
  static constexpr auto unread = std::chrono::milliseconds(300);
  static constexpr auto mostUnread = std::chrono::seconds(10);

  struct Borrowed {
    uint16_t keyboard;
    uint8_t code;
    KeyMap::Key key;  ///< as it was
  };
  bool stillLent(X11::Connection& x) const;
  size_t lendMore(X11::Connection& x, std::u32string_view text);
  void restore(X11::Connection& x, const std::vector<Borrowed>& borrowed);
  static std::vector<uint32_t> written(const std::vector<Borrowed>& borrowed);
  static std::vector<Borrowed> read(const std::vector<uint32_t>& numbers);

  X11::Trace trace_{"_PLIM_LENT_KEYS"};
  std::map<char32_t, uint8_t> keys_;
  std::vector<uint8_t> spare_;  // further keys that can be lent
  std::vector<Borrowed> borrowed_;
  std::chrono::steady_clock::time_point lastKey_;
  std::optional<xcb_window_t> reader_;  // the window that had the keyboard then
};

}  // namespace Desktop
