#pragma once

#include <cstdint>

#include "Base/Threads/Bound.h"

/// What this program does with keys, buttons and the pointer. The display tells of it as it tells of what other
/// programs do for a person: over a remote desktop, or on a keyboard on the screen. Any thread.
namespace Desktop::OwnPresses {

enum class Kind { key, button };

/// Bound while this program presses what a person presses on a device of theirs.
inline const Base::Bound<bool> forPerson;

/// Before it is sent.
void note(Kind kind, uint8_t code, bool down);
/// Whether a press that the display tells of is one of them. Each counts once, and a key that is held as often as it
/// repeats.
bool take(Kind kind, uint8_t code);
/// Whether this program has it down now, and for no person.
bool holds(Kind kind, uint8_t code);

/// Before the pointer is moved.
void noteMove();
/// Whether this program moved the pointer within the last second.
bool hasMoved();

}  // namespace Desktop::OwnPresses
