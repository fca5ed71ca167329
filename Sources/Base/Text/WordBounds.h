#pragma once

#include <cstddef>
#include <string_view>

/// What stands beside a place in a text, given in bytes. Malformed text is taken as well.
namespace Base {

/// Where the character before a place begins; there must be one.
size_t startBefore(std::string_view text, size_t at);
/// The characters beside a place, 0 at the ends of the text.
char32_t before(std::string_view text, size_t at);
char32_t after(std::string_view text, size_t at);
/// The two characters around a place belong to one word: two letters or digits of the Latin alphabet, or two of others.
/// A Korean ending does not make a longer word of a Latin one.
bool isInWord(std::string_view text, size_t at);

}  // namespace Base
