#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

/// Scripts that worked, kept for the next agent.
namespace PlimMCP {

/// The recipes tool: lists them, or shows one.
ToolResult listRecipes(CoreRunner& runner, const Call& call);
/// The recipes tool when it is to keep one.
ToolResult keepRecipe(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
