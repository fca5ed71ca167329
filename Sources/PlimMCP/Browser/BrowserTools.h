#pragma once

#include <optional>

#include "PlimCore/Actions/Admission.h"
#include "PlimMCP/Runner/CoreRunner.h"

/// The agent browser's tabs, and the pages that agents have in the person's own browser.
namespace PlimMCP {

/// The tabs tool.
ToolResult browserTabs(CoreRunner& runner, const Call& call);
/// The chrome_tab tool.
ToolResult chromeTab(CoreRunner& runner, const Call& call);
/// Throws ArgumentError when the person would not be told what to do.
void checkStep(const std::string& why);
/// Hands a tab of the agent browser to the person: the hand_over tool, as far as it is about tabs.
ToolResult handOverTab(CoreRunner& runner, const Call& call);

/// Why agents of this door may not use the agent browser; missing when they may.
std::optional<PlimCore::PlimBrowser::Refusal> browserRefusal(const CoreRunner& runner);
/// The answer to a call that would look at the agent browser and may not.
std::optional<ToolResult> browserReadRefused(const CoreRunner& runner, const JSON::Object& arguments);

}  // namespace PlimMCP
