#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Server/ToolRunner.h"

/// The tools that agents are offered, as they read about them.
namespace PlimMCP::ToolCatalog {

/// In the order in which they are listed. Made anew at each call.
std::vector<ToolDefinition> all();
/// Those of a host that has no agent browser.
std::vector<ToolDefinition> withoutBrowser();
/// One more, for agents that can have the person type secrets into a vault apart.
ToolDefinition vaultInput();
/// Those for an agent that has the agent browser alone.
std::vector<ToolDefinition> browserOnly();

/// The tool that stands for an action: `openApp` is "open_app".
std::string toolName(PlimCore::ActionName action);
/// The other way round; missing for tools that are no action.
std::optional<PlimCore::ActionName> action(std::string_view tool);
/// The arguments of that tool.
JSON actionSchema(PlimCore::ActionName action);
/// An argument of each action and of a batch.
JSON observeSchema();

/// A call that means another operation than its tool's own.
struct Folded {
  std::string tool;
  JSON::Object arguments;
};
/// Missing when the call is what it says.
std::optional<Folded> folded(std::string_view tool, const JSON::Object& arguments);

}  // namespace PlimMCP::ToolCatalog
