#pragma once

#include <optional>

#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Geometry.h"
#include "Desktop/Windows/Windows.h"

/// Brings together where programs say that their elements are and where the desktop has their windows.
namespace Desktop::Places {

/// The window that an element lies in.
Element windowAround(Conversation& conversation, Element element);
/// Which of the desktop's windows a window element is. The bus has no word for it: the process, the place and the title
/// tell.
std::optional<Window> windowOf(Conversation& conversation, Windows& windows, const Element& window);

/// Where the places that a program gives for an element count from. Only GTK 4 does not count from the desktop's
/// corner.
Point originOf(Conversation& conversation, Windows& windows, const Element& element);
Rectangle moved(const Rectangle& frame, Point by);

/// The innermost element at a place.
Reply<std::optional<Element>> at(Conversation& conversation, Windows& windows, const Element& application, Point point);

}  // namespace Desktop::Places
