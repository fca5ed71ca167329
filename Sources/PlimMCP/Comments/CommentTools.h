#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

/// What the person pointed at and said, for agents to see to.
namespace PlimMCP {

/// The comments tool: lists the open ones, waits for one, or shows a single one with its pictures.
ToolResult listComments(CoreRunner& runner, const Call& call);
/// The comments tool when it answers one.
ToolResult answerComment(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
