#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Desktop/Accessibility/Conversation.h"

/// The texts of editors in web pages. Of a paragraph, a list or a link in a text the browser gives only a mark.
namespace Desktop::RichText {

/// Whether something in the text is only marked.
bool hasMarks(const std::string& text);
/// The text's own words.
std::string withoutMarks(const std::string& text);

/// Puts what is in the element in place of the marks, each paragraph on a line of its own. Gives nothing for a text of
/// too many parts. From within the conversation's `step`.
void read(Conversation& conversation, const Element& element, std::string text,
          std::function<void(std::optional<std::string>)> done);

}  // namespace Desktop::RichText
