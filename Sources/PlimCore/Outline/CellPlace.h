#pragma once

#include <string_view>

namespace PlimCore {

/// Whether a spreadsheet calls its cell by its place, as in "B3".
bool isCellPlace(std::string_view label);

}  // namespace PlimCore
