#pragma once

#include <functional>
#include <vector>

#include "Desktop/Accessibility/Conversation.h"

/// Lists of which only the part in sight is read. A program that is asked for all elements of a table with 100,000 rows
/// makes each of them, and does nothing else for minutes.
namespace Desktop::LongList {

/// A list with more elements than this is long.
constexpr int64_t most = 1000;

/// Whether elements of that role may be long lists. Boxes of rows have all of them ready.
bool mayBe(uint32_t role);

/// Gives the list's headers and what of it shows, with a little around that. From within the conversation's
/// `step`.
void read(Conversation& conversation, const Element& list, std::function<void(std::vector<Element>)> done);

}  // namespace Desktop::LongList
