#pragma once

#include <string_view>

namespace PlimBrowserEngine {

class Document;

/// Whether its page listens for presses on it. The browser says so of all that stands in an editor, too.
bool takesPress(const Document& page, int element);

/// The role of an element of a page, named as on the desktop; empty for one that only holds others.
std::string_view pageRole(const Document& page, int element);

/// The same for a role as pages write it; empty for one that is not told.
std::string_view roleOf(std::string_view written);

/// Whether it takes typed text.
bool isTextField(std::string_view role);
/// Whether the words inside are its name.
bool isNamedByContents(std::string_view role);

}  // namespace PlimBrowserEngine
