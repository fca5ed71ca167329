#pragma once

#include <string>
#include <vector>

#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

/// What a browser calls the parts of the box of its own in which the element lies, or which it is.
std::vector<std::string> boxNames(Conversation& conversation, const Element& element);

}  // namespace Desktop
