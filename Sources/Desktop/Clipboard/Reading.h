#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Desktop {

/// What programs mark a secret with, so that clipboard histories leave it out.
inline constexpr const char* secretMark = "x-kde-passwordManagerHint";

/// Asks the program that holds the selection of that name for its text. Missing when there is none, when it is marked
/// as a secret, or no answer comes for some seconds.
std::optional<std::string> readClipboard(std::string_view selection);

}  // namespace Desktop
