#pragma once

#include <functional>
#include <memory>

#include "Desktop/Geometry.h"

namespace Desktop {

/// Tells when the person uses the keyboard or the mouse, of this machine or through another program. What this program
/// sends does not count. Its end waits for a call that is just running.
class PersonInput {
 public:
  enum class Kind {
    key,     ///< one went down
    button,  ///< the same
    moved,   ///< the wheel, or the pointer by more than a mouse trembles on its table
    holds    ///< a modifier went down, or anything is still down; told until that has lasted a minute without movement
  };
  struct Touch {
    Kind kind = Kind::key;
    bool throughProgram = false;  ///< whether a person or a script is behind it, nobody can see here
    bool writes = false;    ///< a key that works in a text, as Ctrl+C; not a shortcut that may bring up another window
    bool confirms = false;  ///< Return
    Point pointer = {};     ///< where that is, when a key writes

    bool isPress() const { return kind == Kind::key || kind == Kind::button; }
  };

  virtual ~PersonInput() = default;
};

/// `call` comes on a thread of its own: for each press, and twice a second for what lasts.
std::unique_ptr<PersonInput> watchPerson(std::function<void(const PersonInput::Touch&)> call);

}  // namespace Desktop
