#pragma once

#include "PlimMCP/Server/ToolRunner.h"

namespace PlimCore {
class SecretFilter;
}

namespace PlimMCP {

/// The answer as it leaves for the agent: without secrets, and with a list of what was hidden in it. The code of a
/// failure stays, and so do the names that the secrets tool lists. What the person revealed joins it as "value", and
/// what an agent wrote itself as "text".
ToolResult passed(ToolResult result, std::string_view tool, const PlimCore::SecretFilter& filter);

}  // namespace PlimMCP
