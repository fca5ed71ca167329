#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

/// Whether a site took the kept password that went into it. A refused one is marked in the vault for the person.
namespace PlimMCP {

/// Sees every call with its answer, and gives the answer to send. A call that put a password in begins a watch; later
/// ones in the same application look how it ended.
ToolResult watchSignIn(CoreRunner& runner, const Call& call, ToolResult result);

/// The agent says that the last password was refused there.
ToolResult reportRefused(CoreRunner& runner, const Caller& caller, const std::string& app);

}  // namespace PlimMCP
