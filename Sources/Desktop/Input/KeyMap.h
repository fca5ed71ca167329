#pragma once

#include <array>

#include "Desktop/X11/Connection.h"

namespace Desktop {

/// What the keys of one keyboard say, exactly as the server keeps it. The older core request cannot be used to change
/// it: the server rebuilds every key that such a request names, and loses levels and groups.
class KeyMap {
 public:
  struct Key {
    std::array<uint8_t, 4> types = {};  ///< for each group, how modifiers choose the level
    uint8_t groups = 0;                 ///< in the lower half of the byte
    uint8_t width = 0;                  ///< levels of each group
    std::vector<uint32_t> keysyms;      ///< group by group
    bool operator==(const Key&) const = default;
  };

  /// Missing when there is no such keyboard.
  static std::optional<KeyMap> read(X11::Connection& x, uint16_t keyboard);
  /// Writes the keys from the first to the last given into all these keyboards. Where they say the same on all, that is
  /// one request: window managers work for long on each change.
  static void write(X11::Connection& x, const std::vector<KeyMap>& maps, uint8_t from, uint8_t to);

  uint16_t keyboard() const { return keyboard_; }
  uint8_t first() const { return first_; }
  uint8_t last() const { return static_cast<uint8_t>(first_ + keys_.size() - 1); }
  Key& operator[](uint8_t code) { return keys_.at(code - first_); }
  const Key& operator[](uint8_t code) const { return keys_.at(code - first_); }

  /// The key that gives this keysym without modifiers, best in the given group.
  std::optional<uint8_t> find(uint32_t keysym, uint8_t group) const;

 private:
  void write(X11::Connection& x, uint16_t keyboard, uint8_t from, uint8_t to) const;

  uint16_t keyboard_ = 0;
  uint8_t first_ = 0;
  std::vector<Key> keys_;
};

/// The person's keyboard, which stands for all, and then each device behind it.
std::vector<uint16_t> keyboards(X11::Connection& x);

}  // namespace Desktop
