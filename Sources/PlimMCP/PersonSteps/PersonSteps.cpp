#include "PlimMCP/PersonSteps/PersonSteps.h"

#include <algorithm>
#include <array>

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimMCP/Browser/BrowserTools.h"

namespace PlimMCP {
namespace {

std::string textIn(const JSON::Object& arguments, std::string_view key) {
  const JSON* value = arguments.find(key);
  return value && value->string() ? *value->string() : "";
}

}  // namespace

ToolResult handOver(CoreRunner& runner, const Call& call) {
  constexpr std::array secondSteps = {"code", "approve", "passkey"};
  const std::string kind = textIn(call.arguments, "kind");
  const std::string app = textIn(call.arguments, "app");
  if (kind == "input") return handOverInput(runner, call);
  const bool onScreen = (kind == "captcha" || kind == "action") && !app.empty() && !PlimCore::PlimBrowser::tab(app);
  if (onScreen || std::ranges::find(secondSteps, kind) != secondSteps.end()) {
    throw ToolFailure("failed", "this Mac cannot ask the person");
  }
  return handOverTab(runner, call);
}

}  // namespace PlimMCP
