#pragma once

#include <cstdint>
#include <optional>

namespace Desktop {

/// A key of the system's table on this machine's keyboard.
struct PlacedKey {
  uint8_t place;      ///< the code of the key at this place of a keyboard
  uint32_t says = 0;  ///< the keysym by which it is found on layouts that have it elsewhere; 0 for keys that never move
};

/// Missing for a code without a key.
std::optional<PlacedKey> placedKey(uint16_t code);

}  // namespace Desktop
