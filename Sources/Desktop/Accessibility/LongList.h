#pragma once

#include <functional>
#include <vector>

#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Geometry.h"

/// Lists of which only a part is read. A program that is asked for all elements of a table with 100,000 rows makes each
/// of them, and does nothing else for minutes; a browser needs seconds for those of a page with 20,000 lines.
namespace Desktop::LongList {

/// A list with more elements than this is long.
constexpr int64_t most = 1000;

/// Whether elements of that role may be long lists. Boxes of rows have all of them ready.
bool mayBe(uint32_t role, const Habits& habits);

using Done = std::function<void(std::vector<Element>)>;

// Each gives its elements from within the conversation's `step`.

/// The list's headers and what of it shows, with a little around that.
void readInSight(Conversation& conversation, const Element& list, uint32_t role, Done done);
/// Those at the places from `from` to before `to`.
void readRange(Conversation& conversation, const Element& list, int64_t from, int64_t to, Done done);
/// Those that lie in the area, with a little around, of a list whose `count` elements lie below each other.
void readInArea(Conversation& conversation, const Element& list, int64_t count, const Rectangle& area, Done done);

}  // namespace Desktop::LongList
