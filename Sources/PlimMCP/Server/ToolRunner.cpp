#include "PlimMCP/Server/ToolRunner.h"

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"

namespace PlimMCP {

JSON ToolDefinition::json() const {
  JSON annotations = readOnly ? JSON{{"readOnlyHint", true}} : JSON{{"destructiveHint", destructive}};
  return {{"name", name}, {"description", description}, {"inputSchema", inputSchema}, {"annotations", annotations}};
}

ToolResult ToolResult::failure(std::string_view code, std::string_view message) {
  return {.structured = {{"code", code}, {"message", message}}, .isError = true};
}

const std::string& ToolResult::text() const {
  // A changed value is another object, as long as the one that was written is held.
  bool current = written && structured.object() && written->of.object() == structured.object();
  if (current) return written->text;
  std::string text = structured.encoded();
  // Names of files and titles of windows can be any bytes; an answer that holds them would not be JSON.
  if (!Base::isValidUTF8(text)) text = Base::repaired(text);
  written = std::make_shared<const Written>(Written{structured, std::move(text)});
  return written->text;
}

std::string ToolResult::encoded() const {
  const std::string& value = text();
  std::string out = R"({"content":[{"text":)";
  JSON(value).encode(out, {});
  out += R"(,"type":"text"})";
  for (const std::string& png : pngs) {
    out.append(R"(,{"data":")").append(Base::base64(png)).append(R"(","mimeType":"image/png","type":"image"})");
  }
  out += isError ? R"(],"isError":true)" : R"(],"isError":false)";
  out += R"(,"resultType":"complete")";
  // Some clients show their model this alone where there is any, and the text and the pictures no more.
  if (pngs.empty()) out.append(R"(,"structuredContent":)").append(value);
  return out + "}";
}

}  // namespace PlimMCP
