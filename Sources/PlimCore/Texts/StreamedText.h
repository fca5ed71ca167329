#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace PlimCore::StreamedText {

/// The text in pieces of at most `size` characters, to be typed out one by one. Each line break is a piece of its own
/// and reads "\n".
std::vector<std::string_view> pieces(std::string_view text, int64_t size);

}  // namespace PlimCore::StreamedText
