#pragma once

#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

/// Waits until a button that was just pressed has acted. Buttons of Qt and GTK 4 look pressed for a moment first, and a
/// second press within it is lost.
void awaitClick(Conversation& conversation, const Element& button);

}  // namespace Desktop
