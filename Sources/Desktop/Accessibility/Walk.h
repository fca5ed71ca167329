#pragma once

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

/// An element to begin with, and where its program's own places begin on the screen.
struct Root {
  Element element;
  Point origin;
};

Tree walk(Conversation& conversation, const std::vector<Root>& from, const Walk& limits);

}  // namespace Desktop
