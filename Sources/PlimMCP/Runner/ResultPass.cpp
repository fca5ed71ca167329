#include "PlimMCP/Runner/ResultPass.h"

#include <set>

#include "Base/JSON/Record.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/TextSource.h"

namespace PlimMCP {

ToolResult passed(ToolResult result, std::string_view tool, const PlimCore::SecretFilter& filter) {
  static const std::set<std::string> nothing;
  static const std::set<std::string> names = {"name", "use", "code"};
  std::string referring;  // the texts that may refer to something hidden
  JSON shown = result.structured.mappingStrings(tool == "secrets" ? names : nothing, [&](const std::string& text) {
    std::string clean = filter.hide(text, PlimCore::TextSource::result);
    if (clean.find("{{") != std::string::npos) referring += clean + "\n";
    return clean;
  });

  const JSON* code = result.isError ? result.structured["code"] : nullptr;
  std::vector<PlimCore::HiddenSecret> hidden;
  if (!referring.empty()) hidden = filter.hidden(referring);
  if (shown.object() && (code || !hidden.empty() || result.revealed || result.own)) {
    JSON::Object members = *shown.object();
    if (code) members["code"] = *code;
    JSON::Array list;
    for (const PlimCore::HiddenSecret& each : hidden) {
      list.push_back({{"ref", each.ref.description()}, {"why", Base::textOf(each.why)}});
    }
    if (!list.empty()) members["hidden"] = std::move(list);
    if (result.revealed) members["value"] = std::move(*result.revealed);
    if (result.own) members["text"] = std::move(*result.own);
    shown = std::move(members);
  }
  result.structured = std::move(shown);
  result.revealed.reset();
  return result;
}

}  // namespace PlimMCP
