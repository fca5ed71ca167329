#pragma once

#include <cstdint>
#include <vector>

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

/// The way from the first elements to one, as positions among siblings. Such ways sort as a person reads.
using Way = std::vector<uint32_t>;

/// An element to begin with, and where its program's own places begin on the screen.
struct Root {
  Element element;
  Point origin;
};

Tree walk(Conversation& conversation, const std::vector<Root>& from, const Walk& limits);

}  // namespace Desktop
