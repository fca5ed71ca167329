#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// What is known about a call before it runs.
struct CallSubject {
  std::optional<std::string> about = {};
  std::optional<std::string> shell = {};  ///< the command of a shell call
  std::optional<std::string> app = {};
  std::optional<std::string> site = {};
  std::optional<std::string> summary = {};  ///< the agent's, as cards show it
};

/// Runs one call and records it. Within a call it becomes a step of that one, whose time it shares. What the body
/// throws becomes its result.
ToolResult logged(CoreRunner& runner, const Caller& caller, const std::string& name, const CallSubject& subject,
                  const std::function<ToolResult()>& body);

}  // namespace PlimMCP
