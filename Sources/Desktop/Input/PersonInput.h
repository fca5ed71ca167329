#pragma once

#include <functional>
#include <memory>

#include "Desktop/Geometry.h"

namespace Desktop {

/// Tells when the person uses the keyboard or the mouse, of this machine or through another program. What this program
/// sends does not count. Its end waits for a call that is just running.
class PersonInput {
 public:
  virtual ~PersonInput() = default;
};

/// A key or button that goes down.
struct PersonPress {
  bool throughProgram = false;  ///< whether a person or a script is behind what another program sends, nobody can see
  bool writes = false;          ///< a key that works in a text; not a shortcut, which may bring up another window
  bool confirms = false;        ///< Return
  Point pointer = {};           ///< where that is, when a key writes
};

/// `call` comes for each of them, on a thread of its own.
std::unique_ptr<PersonInput> watchPerson(std::function<void(const PersonPress&)> call);

}  // namespace Desktop
