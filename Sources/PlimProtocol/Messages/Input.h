#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "Base/JSON/Record.h"

/// What a device sends to work the desktop, and what it is told of the pointer and the clipboard. Places are shares of
/// the picture that it is shown, from 0 to 1.
///
/// Each has its own bytes, told in docs/devices.md. `decode` gives nothing for bytes that are no such message, and
/// brings numbers that are too large or too small into their range.
namespace PlimProtocol {

struct PointerEvent {
  enum class Phase : uint8_t { move, down, up, firstDown };
  enum class Button : uint8_t { left, right, middle };
  static constexpr size_t size = 10;

  Phase phase = Phase::move;
  Button button = Button::left;
  float x = 0, y = 0;

  std::string encoded() const;
  static std::optional<PointerEvent> decode(std::string_view bytes);
  bool operator==(const PointerEvent&) const = default;
};

struct ScrollEvent {
  enum class Phase : uint8_t { wheel, began, changed, ended, momentumBegan, momentum, momentumEnded };
  static constexpr size_t size = 17;

  float x = 0, y = 0;
  float dx = 0, dy = 0;  ///< shares of the picture, from -1 to 1
  Phase phase = Phase::wheel;

  /// The event ends its gesture.
  bool closes() const { return phase == Phase::ended || phase == Phase::momentumEnded; }
  std::string encoded() const;
  static std::optional<ScrollEvent> decode(std::string_view bytes);
  bool operator==(const ScrollEvent&) const = default;
};

struct KeyEvent {
  static constexpr size_t size = 3;

  uint16_t usage = 0;  ///< the key by its USB number
  bool down = false;

  std::string encoded() const;
  static std::optional<KeyEvent> decode(std::string_view bytes);
  bool operator==(const KeyEvent&) const = default;
};

/// Where the desktop's pointer is. It can be outside of the picture.
struct MacPointer {
  static constexpr size_t size = 12;

  float x = 0, y = 0;
  uint32_t seen = 0;  ///< how much of the device's input it already tells of

  bool isOnScreen() const { return x >= 0 && x <= 1 && y >= 0 && y <= 1; }
  bool isCurrent(uint32_t sent) const { return seen == sent; }
  std::string encoded() const;
  static std::optional<MacPointer> decode(std::string_view bytes);
  bool operator==(const MacPointer&) const = default;
};

/// How the pointer looks, in points.
struct CursorShape {
  static constexpr size_t headerSize = 16;

  float hotspotX = 0, hotspotY = 0;
  float width = 0, height = 0;
  std::string png;

  std::string encoded() const;
  static std::optional<CursorShape> decode(std::string_view bytes);
  bool operator==(const CursorShape&) const = default;
};

/// A text that was copied on the desktop.
struct ClipboardText {
  std::string text;
  bool operator==(const ClipboardText&) const = default;
};
BASE_JSON(ClipboardText);

}  // namespace PlimProtocol
