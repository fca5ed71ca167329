#include "PlimMCP/Server/ToolRunner.h"

#include "Base/Text/Coding.h"

namespace PlimMCP {

JSON ToolDefinition::json() const {
  JSON annotations = readOnly ? JSON{{"readOnlyHint", true}} : JSON{{"destructiveHint", destructive}};
  return {{"name", name}, {"description", description}, {"inputSchema", inputSchema}, {"annotations", annotations}};
}

ToolResult ToolResult::failure(std::string_view code, std::string_view message) {
  return {.structured = {{"code", code}, {"message", message}}, .isError = true};
}

JSON ToolResult::json() const {
  JSON::Array content = {JSON{{"type", "text"}, {"text", structured.encoded()}}};
  for (const std::string& png : pngs) {
    content.push_back({{"type", "image"}, {"mimeType", "image/png"}, {"data", Base::base64(png)}});
  }
  return {{"content", content}, {"structuredContent", structured}, {"isError", isError}, {"resultType", "complete"}};
}

}  // namespace PlimMCP
