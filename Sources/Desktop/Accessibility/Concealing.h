#pragma once

#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Accessibility/Element.h"

/// Keeps from readers what fields hold.
namespace Desktop::Concealing {

/// Conceals the element with the whole text that it is a part of: what stands in a paragraph is carried into the next
/// one by a key.
void conceal(Conversation& conversation, const Element& element);
/// Whether the element lies in a concealed one. It is one itself from then on.
bool isInside(Conversation& conversation, const Element& element);
/// Whether a program had something concealed at that time or later.
bool hasIn(Conversation& conversation, int32_t pid, double since);

}  // namespace Desktop::Concealing
