#pragma once

#include <string_view>

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// The function of a tool, by the name that the call was folded to; null for names that no tool has.
ToolFunction toolFunction(std::string_view name);

}  // namespace PlimMCP
