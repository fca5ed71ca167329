#include "PlimMCP/Runner/ToolTable.h"

#include <map>

#include "PlimMCP/Runner/ActionPath.h"
#include "PlimMCP/Tools/ToolCatalog.h"

namespace PlimMCP {
namespace {

struct Tool {
  std::string_view name;
  ToolFunction run;
};

ToolResult runAction(CoreRunner& runner, const Call& call) { return act(runner, call, *actionName(call.tool)); }
ToolResult needVault(CoreRunner&, const Call&) { return ToolResult::failure("failed", "this Mac has no vault"); }
ToolResult needDesk(CoreRunner&, const Call&) { return ToolResult::failure("failed", "this door has no one to ask"); }

/// Every tool that is no action, with the operations into which calls are folded.
constexpr Tool tools[] = {
    {"reveal", needDesk},
    {"secrets", needVault},
    {"sign_in", needVault},
    {"vault_health", needVault},
};

}  // namespace

ToolFunction toolFunction(std::string_view name) {
  if (actionName(name)) return runAction;
  for (const Tool& tool : tools) {
    if (tool.name == name) return tool.run;
  }
  return nullptr;
}

std::optional<PlimCore::ActionName> actionName(std::string_view tool) {
  static const std::map<std::string, PlimCore::ActionName, std::less<>> names = [] {
    std::map<std::string, PlimCore::ActionName, std::less<>> names;
    for (const auto& [name, text] : textsOf(PlimCore::ActionName())) names.emplace(ToolCatalog::toolName(name), name);
    return names;
  }();
  auto found = names.find(tool);
  return found == names.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace PlimMCP
