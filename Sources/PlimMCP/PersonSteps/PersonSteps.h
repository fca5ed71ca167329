#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

/// What an agent gives to the person because only they can do it, or may decide it.
namespace PlimMCP {

/// The hand_over tool.
ToolResult handOver(CoreRunner& runner, const Call& call);

/// Kind "input": the person types a value on a card, and this machine puts it into the field. The agent never sees it.
ToolResult handOverInput(CoreRunner& runner, const Call& call);

/// Kinds "code", "approve" and "passkey": what a site asks for after the password.
ToolResult handOverSecondStep(CoreRunner& runner, const Call& call);

/// Kinds "captcha" and "action" outside of the agent browser: the person does it on this machine's screen.
ToolResult handOverOnScreen(CoreRunner& runner, const Call& call);

/// A card that does nothing, by which one sees that cards arrive and answers come back.
ToolResult showTestCard(CoreRunner& runner, const Call& call);

/// The sign_in tool: the person picks a kept login, and this machine enters it. The agent never sees it.
ToolResult signIn(CoreRunner& runner, const Call& call);

/// The reveal tool: the person lets the agent read a hidden value that is no secret.
ToolResult reveal(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
