#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// The names of the vault items that the caller may use, each with the reference to write. Never a value.
ToolResult listSecrets(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
