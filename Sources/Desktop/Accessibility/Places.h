#pragma once

#include <optional>

#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Windows/Windows.h"

namespace Desktop {

/// Which of the desktop's windows a program's window element is. The bus has no word for it: the process, the place and
/// the title tell.
std::optional<Window> windowOf(Windows& windows, int32_t pid, Toolkit toolkit, const Properties& element);

/// Where the places that a window's program gives for its elements begin on the screen.
Point originOf(Windows& windows, int32_t pid, Toolkit toolkit, const Properties& window);

}  // namespace Desktop
