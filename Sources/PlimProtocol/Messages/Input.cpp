#include "PlimProtocol/Messages/Input.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "Base/Text/Bytes.h"

namespace PlimProtocol {
namespace {

bool allFinite(std::initializer_list<float> numbers) {
  return std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); });
}

/// From 0 to 1, without a negative zero.
float share(float number) { return number > 0 ? std::min(number, 1.0f) : 0.0f; }

}  // namespace

std::string PointerEvent::encoded() const {
  std::string bytes = {static_cast<char>(phase), static_cast<char>(button)};
  for (float number : {x, y}) Base::append(bytes, number);
  return bytes;
}

std::optional<PointerEvent> PointerEvent::decode(std::string_view bytes) {
  if (bytes.size() < size) return std::nullopt;
  PointerEvent event;
  event.phase = static_cast<Phase>(Base::take<uint8_t>(bytes));
  event.button = static_cast<Button>(Base::take<uint8_t>(bytes));
  if (event.phase > Phase::firstDown || event.button > Button::middle) return std::nullopt;
  for (float* number : {&event.x, &event.y}) *number = Base::take<float>(bytes);
  if (!allFinite({event.x, event.y})) return std::nullopt;
  event.x = share(event.x);
  event.y = share(event.y);
  return event;
}

std::string ScrollEvent::encoded() const {
  std::string bytes(1, static_cast<char>(phase));
  for (float number : {x, y, dx, dy}) Base::append(bytes, number);
  return bytes;
}

std::optional<ScrollEvent> ScrollEvent::decode(std::string_view bytes) {
  if (bytes.size() < size) return std::nullopt;
  ScrollEvent event;
  event.phase = static_cast<Phase>(Base::take<uint8_t>(bytes));
  if (event.phase > Phase::momentumEnded) event.phase = Phase::wheel;
  for (float* number : {&event.x, &event.y, &event.dx, &event.dy}) *number = Base::take<float>(bytes);
  if (!allFinite({event.x, event.y, event.dx, event.dy})) return std::nullopt;
  event.x = share(event.x);
  event.y = share(event.y);
  event.dx = std::clamp(event.dx, -1.0f, 1.0f);
  event.dy = std::clamp(event.dy, -1.0f, 1.0f);
  return event;
}

std::string KeyEvent::encoded() const {
  std::string bytes;
  Base::append(bytes, usage);
  return bytes += static_cast<char>(down);
}

std::optional<KeyEvent> KeyEvent::decode(std::string_view bytes) {
  if (bytes.size() < size) return std::nullopt;
  KeyEvent event{.usage = Base::take<uint16_t>(bytes)};
  uint8_t down = Base::take<uint8_t>(bytes);
  if (down > 1) return std::nullopt;
  event.down = down == 1;
  return event;
}

std::string MacPointer::encoded() const {
  std::string bytes;
  for (float number : {x, y}) Base::append(bytes, number);
  Base::append(bytes, seen);
  return bytes;
}

std::optional<MacPointer> MacPointer::decode(std::string_view bytes) {
  if (bytes.size() < size) return std::nullopt;
  MacPointer pointer;
  for (float* number : {&pointer.x, &pointer.y}) *number = Base::take<float>(bytes);
  pointer.seen = Base::take<uint32_t>(bytes);
  return allFinite({pointer.x, pointer.y}) ? std::optional(pointer) : std::nullopt;
}

std::string CursorShape::encoded() const {
  std::string bytes;
  bytes.reserve(headerSize + png.size());
  for (float number : {hotspotX, hotspotY, width, height}) Base::append(bytes, number);
  return bytes += png;
}

std::optional<CursorShape> CursorShape::decode(std::string_view bytes) {
  if (bytes.size() <= headerSize) return std::nullopt;
  CursorShape shape;
  for (float* number : {&shape.hotspotX, &shape.hotspotY, &shape.width, &shape.height}) {
    *number = Base::take<float>(bytes);
  }
  bool usable = allFinite({shape.hotspotX, shape.hotspotY, shape.width, shape.height});
  if (!usable || shape.width <= 0 || shape.height <= 0) return std::nullopt;
  shape.png = bytes;
  return shape;
}

BASE_FIELDS(ClipboardText) { field("text", it.text); }

}  // namespace PlimProtocol
