#pragma once

#include <exception>
#include <stdexcept>
#include <string>

#include "PlimCore/Actions/Admission.h"
#include "PlimMCP/Server/ToolRunner.h"

/// How the errors that tools meet are worded for agents.
namespace PlimMCP {

/// Ends a tool call with a failure of that code; `what()` is the message, whole sentences.
struct ToolFailure : std::runtime_error {
  ToolFailure(std::string code, const std::string& message) : std::runtime_error(message), code(std::move(code)) {}
  std::string code;
};

/// The code that belongs to the error, with its own words; "failed" for those that have none.
ToolResult failure(const std::exception& error);
/// Why the agent browser does not take an action.
ToolResult failure(PlimCore::PlimBrowser::Refusal refusal);

}  // namespace PlimMCP
