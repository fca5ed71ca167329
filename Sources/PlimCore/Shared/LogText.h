#pragma once

#include <string>
#include <string_view>

namespace PlimCore::LogText {

/// The text on one line of a log: each control character shows as its escape ("\n", "\u{1b}").
std::string oneLine(std::string_view text);

}  // namespace PlimCore::LogText
