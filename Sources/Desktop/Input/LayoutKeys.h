#pragma once

#include <map>
#include <optional>

#include "Desktop/X11/Connection.h"

namespace Desktop {

/// The characters that the person's layout has on keys of its own, alone or with Shift.
class LayoutKeys {
 public:
  struct Stroke {
    uint8_t code;  ///< the server's
    bool shift;
  };

  LayoutKeys() = default;
  /// Without any when something makes other characters of the keys right now: a second layout, Caps Lock, or a modifier
  /// that is held.
  explicit LayoutKeys(X11::Connection& x);

  std::optional<Stroke> strokeFor(char32_t character) const;

 private:
  std::map<char32_t, Stroke> strokes_;
};

}  // namespace Desktop
