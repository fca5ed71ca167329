#pragma once

#include <exception>

#include "PlimCore/Admission/Admission.h"
#include "PlimMCP/Server/ToolRunner.h"

/// The one place where what went wrong gets the code and the words that an agent reads.
namespace PlimMCP {

ToolResult failure(const std::exception& error);
ToolResult failure(PlimCore::PlimBrowser::Refusal refusal);

}  // namespace PlimMCP
