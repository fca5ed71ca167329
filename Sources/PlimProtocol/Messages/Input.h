#pragma once

#include <cstdint>
#include <string>

/// What a device sends to work the desktop, and what it is told of the pointer. Places are shares of the picture that
/// it is shown, from 0 to 1.
namespace PlimProtocol {

struct PointerEvent {
  enum class Phase : uint8_t { move, down, up, firstDown };
  enum class Button : uint8_t { left, right, middle };

  Phase phase = Phase::move;
  Button button = Button::left;
  float x = 0, y = 0;
  bool operator==(const PointerEvent&) const = default;
};

struct ScrollEvent {
  enum class Phase : uint8_t { wheel, began, changed, ended, momentumBegan, momentum, momentumEnded };

  float x = 0, y = 0;
  float dx = 0, dy = 0;  ///< shares of the picture, from -1 to 1
  Phase phase = Phase::wheel;

  /// The event ends its gesture.
  bool closes() const { return phase == Phase::ended || phase == Phase::momentumEnded; }
  bool operator==(const ScrollEvent&) const = default;
};

struct KeyEvent {
  uint16_t usage = 0;  ///< the key by its USB number
  bool down = false;
  bool operator==(const KeyEvent&) const = default;
};

/// How the pointer looks, in points.
struct CursorShape {
  float hotspotX = 0, hotspotY = 0;
  float width = 0, height = 0;
  std::string png;
  bool operator==(const CursorShape&) const = default;
};

}  // namespace PlimProtocol
