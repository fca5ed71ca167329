#pragma once

#include <functional>
#include <string>

#include "PlimMCP/Calls/CallSubject.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// Runs one call and records it. Within a call it becomes a step of that one, whose time it shares. What the body
/// throws becomes its result.
ToolResult logged(CoreRunner& runner, const Caller& caller, const std::string& name, const CallSubject& subject,
                  const std::function<ToolResult()>& body);

}  // namespace PlimMCP
