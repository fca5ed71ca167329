#include "PlimMCP/Dispatch/ToolTable.h"

#include "PlimMCP/Acting/ActionPath.h"
#include "PlimMCP/Batch/BatchTool.h"
#include "PlimMCP/Browser/BrowserTools.h"
#include "PlimMCP/Comments/CommentTools.h"
#include "PlimMCP/Files/FileLinks.h"
#include "PlimMCP/Needs/NeedTool.h"
#include "PlimMCP/Observe/ObserveTools.h"
#include "PlimMCP/PersonSteps/PersonSteps.h"
#include "PlimMCP/Recipes/RecipeTools.h"
#include "PlimMCP/Shell/ShellJobTool.h"
#include "PlimMCP/Tools/ToolCatalog.h"
#include "PlimMCP/TrailTools/TrailTools.h"
#include "PlimMCP/Vault/HealthTool.h"
#include "PlimMCP/Vault/SecretsTool.h"
#include "PlimMCP/VaultInputService/VaultInputService.h"

namespace PlimMCP {
namespace {

struct Tool {
  std::string_view name;
  ToolFunction run;
};

ToolResult runAction(CoreRunner& runner, const Call& call) {
  return act(runner, call, *ToolCatalog::action(call.tool));
}
ToolResult listFiles(CoreRunner& runner, const Call&) {
  if (runner.files) return {.structured = runner.files->listing()};
  return ToolResult::failure("failed", "this door makes no file links; files are for remote agents");
}

/// Every tool that is no action and does not only look at the desktop, with the operations into which calls are folded.
constexpr Tool tools[] = {
    {"answer_comment", answerComment},
    {"batch", batch},
    {"chrome_tab", chromeTab},
    {"comments", listComments},
    {"files", listFiles},
    {"hand_over", handOver},
    {"keep_recipe", keepRecipe},
    {"recipes", listRecipes},
    {"report_need", reportNeed},
    {"reveal", reveal},
    {"run_trail", runTrail},
    {"secrets", listSecrets},
    {"shell_job", shellJob},
    {"sign_in", signIn},
    {"tabs", browserTabs},
    {"trails", listTrails},
    {"vault_health", vaultHealth},
    {"vault_input", vaultInput},
};

}  // namespace

ToolFunction toolFunction(std::string_view name) {
  if (ToolCatalog::action(name)) return runAction;
  if (looks(name)) return observe;
  for (const Tool& tool : tools) {
    if (tool.name == name) return tool.run;
  }
  return nullptr;
}

}  // namespace PlimMCP
