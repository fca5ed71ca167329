#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Desktop/Accessibility/Conversation.h"

/// The system's actions, "AXPress" and "AXConfirm", in the place of those that programs have.
namespace Desktop::Actions {

std::vector<std::string> of(Conversation& conversation, const Element& element);
Code perform(Conversation& conversation, const Element& element, std::string_view action);
/// Whether a press may go unheard by the program: Qt switches its tools alone, and lists of GTK 3 tick no box that
/// shares its column.
bool mayGoUnheard(Conversation& conversation, const Element& element);
/// Scrolls the element into view; `noValue` when its program cannot.
Code reveal(Conversation& conversation, const Element& element);

}  // namespace Desktop::Actions
