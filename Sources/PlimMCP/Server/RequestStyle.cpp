#include "PlimMCP/Server/RequestStyle.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Coding.h"

namespace PlimMCP::RequestStyle {
namespace {

using Base::JSON;

constexpr int headersDiffer = -32020, unsupported = -32022, badParams = -32602;
constexpr std::string_view versionMember = "io.modelcontextprotocol/protocolVersion";

std::optional<std::string> versionIn(const JSON::Object& params) {
  const JSON* meta = params.find("_meta");
  const JSON* version = meta ? (*meta)[versionMember] : nullptr;
  return version && version->string() ? std::optional(*version->string()) : std::nullopt;
}

/// A header's value; texts that fit into none are sent as "=?base64?…?=".
std::optional<std::string> plain(std::string_view value) {
  constexpr std::string_view begin = "=?base64?", end = "?=";
  if (value.size() < begin.size() + end.size() || !value.starts_with(begin) || !value.ends_with(end)) {
    return std::string(value);
  }
  return Base::fromBase64(value.substr(begin.size(), value.size() - begin.size() - end.size()));
}

Refusal differs(std::string_view header, std::string_view value, std::string_view body) {
  return {headersDiffer, fmt::format("The header {} says \"{}\", the body \"{}\".", header, value, body)};
}

}  // namespace

const JSON& allVersions() {
  static const JSON value = [] {
    JSON::Array all(newer.begin(), newer.end());
    all.insert(all.end(), older.begin(), older.end());
    return JSON(std::move(all));
  }();
  return value;
}

bool isNewer(const ToolRequest& request, const JSON::Object& params) {
  return std::ranges::count(newer, request.version) > 0 || versionIn(params);
}

std::optional<Refusal> refusal(const ToolRequest& request, const std::string& method, const JSON::Object& params) {
  const std::optional<std::string> version = versionIn(params);
  if (version && std::ranges::count(newer, *version) == 0) {
    return Refusal{unsupported, "Unsupported protocol version",
                   JSON{{"supported", allVersions()}, {"requested", *version}}};
  }
  if (!isNewer(request, params)) return std::nullopt;
  if (!version) {
    return Refusal{badParams,
                   fmt::format("A request of version {} names it in _meta, as {}.", request.version, versionMember)};
  }
  if (!request.version.empty() && request.version != *version) {
    return differs("MCP-Protocol-Version", request.version, *version);
  }
  if (!request.method.empty() && request.method != method) return differs("Mcp-Method", request.method, method);
  const JSON* name = method == "tools/call" ? params.find("name") : nullptr;
  if (!request.name.empty() && name && name->string() && plain(request.name) != *name->string()) {
    return differs("Mcp-Name", request.name, *name->string());
  }
  return std::nullopt;
}

}  // namespace PlimMCP::RequestStyle
