#pragma once

#include <cstdint>

/// The keys and buttons that this program presses. The display tells of them as it tells of what other programs press
/// for a person: over a remote desktop, or on a keyboard on the screen. Any thread.
namespace Desktop::OwnPresses {

enum class Kind { key, button };

/// Before it is sent.
void note(Kind kind, uint8_t code, bool down);
/// Whether a press that the display tells of is one of them. Each counts once, and a key that is held as often as it
/// repeats.
bool take(Kind kind, uint8_t code);

}  // namespace Desktop::OwnPresses
