#pragma once

#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Accessibility/Element.h"

/// Keeps from readers what fields hold.
namespace Desktop::Concealing {

/// Conceals the element with the whole text that it is a part of: what stands in a paragraph is carried into the next
/// one by a key.
void conceal(Conversation& conversation, const Element& element);
/// Conceals the element when it lies in a concealed one, or was made anew in place of one.
void follow(Conversation& conversation, const Element& element);
/// Conceals what is watched in that program and has changed so.
void checkWatched(Conversation& conversation, const std::string& program);
/// Whether a program had something concealed at that time, on the monotonic clock. What is gone counts until somebody
/// has asked. The same for a time in which it copied something of the kind.
bool hadIn(Conversation& conversation, int32_t pid, double at);

}  // namespace Desktop::Concealing
