#pragma once

#include <string_view>
#include <vector>

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

/// Looks at the names alone, which takes a fraction of the questions of a walk.
Matches searchNames(Conversation& conversation, const std::vector<Element>& from, std::string_view text, size_t most,
                    double seconds);

}  // namespace Desktop
