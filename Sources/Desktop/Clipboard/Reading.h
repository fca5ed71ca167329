#pragma once

#include <optional>
#include <string>

namespace Desktop {

/// Asks the program that holds the clipboard for its text. Missing when there is none, or no answer for some seconds.
std::optional<std::string> readClipboard();

}  // namespace Desktop
