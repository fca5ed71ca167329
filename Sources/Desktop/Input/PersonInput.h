#pragma once

#include <functional>
#include <memory>

namespace Desktop {

/// Tells when the person uses the keyboard or the mouse of this machine. What programs send, ours among them, does not
/// count. Its end waits for a call that is just running.
class PersonInput {
 public:
  virtual ~PersonInput() = default;
};

/// `call` comes for every key and button that goes down, on a thread of its own.
std::unique_ptr<PersonInput> watchPerson(std::function<void()> call);

}  // namespace Desktop
