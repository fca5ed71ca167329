#pragma once

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"

/// Texts that can be read, selected and written.
namespace Desktop::Fields {

bool editable(Conversation& conversation, const Element& field);
bool holdsChoice(Conversation& conversation, const Element& field);
/// A control whose value is a number, such as a slider.
bool isNumber(Conversation& conversation, const Element& control);
/// As `Accessibility::tryLetter`.
void tryLetter(Conversation& conversation, const Element& field);
Code setValue(Conversation& conversation, const Element& field, std::string_view text);
Code insert(Conversation& conversation, const Element& field, std::string_view text);

Reply<std::optional<int64_t>> length(Conversation& conversation, const Element& field);
Reply<std::optional<TextRange>> selection(Conversation& conversation, const Element& field);
Code select(Conversation& conversation, const Element& field, TextRange range);
Reply<std::optional<Rectangle>> bounds(Conversation& conversation, const Element& field, TextRange range);

}  // namespace Desktop::Fields
