#pragma once

#include <cstdint>
#include <vector>

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Accessibility/Ground.h"

namespace Desktop {

/// The way from the first elements to one, as positions among siblings. Such ways sort as a person reads.
using Way = std::vector<uint32_t>;

/// An element to begin with, and how its program counts places; missing where that cannot be told, and no place is
/// then.
struct Root {
  Element element;
  std::optional<Ground> ground;
  std::vector<Rectangle> popups = {};  ///< of its program, as `Places::popupsOf` gives them
};

Tree walk(Conversation& conversation, const std::vector<Root>& from, const Walk& limits);

}  // namespace Desktop
