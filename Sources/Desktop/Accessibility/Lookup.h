#pragma once

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Accessibility/Reading.h"

/// Finds elements: from a process to its program there, from one element to those around it.
namespace Desktop::Lookup {

std::optional<int32_t> pidOf(Conversation& conversation, const Element& element);
std::optional<Element> application(Conversation& conversation, int32_t pid);

Reading read(Conversation& conversation, const Element& element, Detail detail);
Reply<std::optional<Element>> parent(Conversation& conversation, const Element& element);
/// Without those that are not shown.
Reply<std::vector<Reading>> children(Conversation& conversation, const Element& element,
                                     Detail detail = Detail::glance);

/// The windows that a program shows, also one with the keyboard that it does not list.
Reply<std::vector<Reading>> windows(Conversation& conversation, const Element& application,
                                    Detail detail = Detail::glance);

Reply<std::optional<Element>> focusedWindow(Conversation& conversation, const Element& application);
/// Frames as the program gives them.
Focus focus(Conversation& conversation, const Element& application, Detail detail = Detail::full);
Reply<std::optional<Element>> focused(Conversation& conversation, const Element& application);

}  // namespace Desktop::Lookup
