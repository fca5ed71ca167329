#pragma once

#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

/// Whether the window is a dialog that is about to act on one of its buttons. GTK 3 first holds a button that a key
/// chose down for a quarter of a second, and does with more keys in that time what the dialog does with them.
bool isActing(Conversation& conversation, const Element& window);

}  // namespace Desktop
