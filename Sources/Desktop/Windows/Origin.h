#pragma once

#include <cstdint>
#include <optional>

/// What a window tells of why it came up.
namespace Desktop {

/// The moment of the press or command that led to it; missing where its program tells none.
std::optional<uint32_t> askedForAt(uint32_t window);
/// Moments of the display server are milliseconds of the monotonic clock, and begin anew after 50 days.
uint32_t serverTime(double at);
double secondsSince(uint32_t serverMoment, double now);
/// What that moment is in the window's program.
enum class Told {
  asker,    ///< of what asked for the window, whoever did
  lastKey,  ///< of the last key pressed in another one
  own,      ///< any
};
Told toldBy(uint32_t window);
/// Whether it is one that asks or tells something, and no document.
bool isDialog(uint32_t window);

}  // namespace Desktop
