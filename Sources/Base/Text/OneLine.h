#pragma once

#include <string>
#include <string_view>

namespace Base {

/// The text with a space in place of each line break and control character.
std::string onOneLine(std::string_view text);

}  // namespace Base
