#pragma once

#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

/// Carries out acts in one program, and never leaves it hanging.
///
/// A program may bring up a dialog while it carries out an act, and is within the act until that is closed. If anything
/// more comes then over the connection that the act came by, be it only the connection's end, GTK 3 stops for good at
/// the next key that the person presses. So there each act has a connection of its own, which is ended only when no
/// such dialog is left, and outlives this process if need be.
class Hands {
 public:
  Hands(Conversation& conversation, const Element& element) : conversation_(conversation), element_(element) {}
  ~Hands();
  Hands(const Hands&) = delete;
  Hands& operator=(const Hands&) = delete;

  /// `ok` also when the program took the act and is now busy with a dialog that it brought up; `notTaken` when it
  /// answers that it did nothing. `arguments` may be null.
  Code act(Method method, GVariant* arguments);

 private:
  Code send(Method method, GVariant* arguments);
  Code reach();

  Conversation& conversation_;
  const Element element_;
  std::unique_ptr<Wire> wire_;
  bool straight_ = false;  ///< the wire leads to the program, not to the bus
};

}  // namespace Desktop
