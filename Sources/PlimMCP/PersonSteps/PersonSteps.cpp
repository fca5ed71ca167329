#include "PlimMCP/PersonSteps/PersonSteps.h"

#include <algorithm>
#include <array>

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimMCP/Browser/BrowserTools.h"

namespace PlimMCP {

ToolResult handOver(CoreRunner& runner, const Call& call) {
  constexpr std::array secondSteps = {"code", "approve", "passkey"};
  const std::string kind = call.arguments.textAt("kind").value_or("");
  const std::string app = call.arguments.textAt("app").value_or("");
  if (kind == "input") return handOverInput(runner, call);
  const bool onScreen = (kind == "captcha" || kind == "action") && !app.empty() && !PlimCore::PlimBrowser::tab(app);
  if (onScreen || std::ranges::find(secondSteps, kind) != secondSteps.end()) {
    throw ToolFailure("failed", "this Mac cannot ask the person");
  }
  return handOverTab(runner, call);
}

}  // namespace PlimMCP
