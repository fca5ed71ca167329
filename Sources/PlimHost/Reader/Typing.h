#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Desktop/Accessibility/Element.h"

namespace plim_host {

class AXReader;

/// Typing into fields without the keyboard, and whether a key had its effect.

/// Puts the text in place of the selection. False when the field takes none, or shows no change within `wait` seconds.
/// Throws TargetError when its program did not answer, so that the text may still come.
bool insert(AXReader& reader, std::string_view text, const Desktop::Element& into, double wait);
/// The same in the element that has the keyboard.
bool insert(AXReader& reader, std::string_view text, double wait);
/// False unless a text of several lines has the keyboard.
bool insertLineBreak(AXReader& reader);

/// Stands for the element that has the keyboard, its selection and the length of its text; missing when there is none.
std::optional<std::string> caret(AXReader& reader);
/// Waits until the caret is another, `wait` seconds at most. A table or terminal that has none is not waited for: it
/// takes all of a text from the keyboard, in order.
void settle(AXReader& reader, const std::optional<std::string>& from, double wait);

}  // namespace plim_host
