#pragma once

#include <functional>
#include <memory>

namespace Desktop {

/// Tells when the person uses the keyboard or the mouse, of this machine or through another program. What this program
/// sends does not count. Its end waits for a call that is just running.
class PersonInput {
 public:
  virtual ~PersonInput() = default;
};

/// `call` comes for every key and button that goes down, on a thread of its own. Whether a person or a script is behind
/// what another program sends, nobody can see here.
std::unique_ptr<PersonInput> watchPerson(std::function<void(bool throughProgram)> call);

}  // namespace Desktop
