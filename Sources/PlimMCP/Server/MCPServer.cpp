#include "PlimMCP/Server/MCPServer.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Texts/AgentText.h"

namespace PlimMCP {
namespace {

constexpr std::array<std::string_view, 1> modernVersions = {"2026-07-28"};
constexpr std::array<std::string_view, 3> legacyVersions = {"2025-11-25", "2025-06-18", "2025-03-26"};
constexpr int listLifeMs = 3600000;

const JSON::Object none;

const JSON& capabilities() {
  static const JSON value = {{"tools", JSON{{"listChanged", false}}}};
  return value;
}

const JSON& allVersions() {
  static const JSON value = [] {
    JSON::Array all(modernVersions.begin(), modernVersions.end());
    all.insert(all.end(), legacyVersions.begin(), legacyVersions.end());
    return JSON(std::move(all));
  }();
  return value;
}

const JSON::Object& objectOr(const JSON* value, const JSON::Object& fallback) {
  return value && value->object() ? *value->object() : fallback;
}

const std::string* text(const JSON* value) { return value ? value->string() : nullptr; }

/// An id comes back as it was sent, also one that no double holds.
std::string written(const JSON& answer) { return answer.encoded({.exactWholes = true}); }

JSON success(const JSON& id, JSON result) { return {{"jsonrpc", "2.0"}, {"id", id}, {"result", std::move(result)}}; }

JSON complete(const JSON& id, JSON::Object result) {
  result["resultType"] = "complete";
  return success(id, std::move(result));
}

JSON error(const JSON& id, int code, const std::string& message, std::optional<JSON> data = std::nullopt) {
  JSON::Object error = {{"code", code}, {"message", message}};
  if (data) error["data"] = *data;
  return {{"jsonrpc", "2.0"}, {"id", id}, {"error", std::move(error)}};
}

std::optional<std::string> cleaned(const std::string* name) {
  if (!name) return std::nullopt;
  return PlimCore::AgentClient::cleaned(*name, PlimCore::ToolPolicy::standard());
}

/// The result of "tools/list", as JSON text.
std::string listOf(const std::vector<ToolDefinition>& tools) {
  JSON::Array list;
  for (const ToolDefinition& tool : tools) list.push_back(tool.json());
  return JSON{{"tools", list}, {"ttlMs", listLifeMs}, {"cacheScope", "private"}, {"resultType", "complete"}}.encoded();
}

/// The answer with a result that is JSON text already.
std::string answerOf(const JSON& id, const std::string& result) {
  return R"({"id":)" + written(id) + R"(,"jsonrpc":"2.0","result":)" + result + "}";
}

}  // namespace

void ClientNames::keep(const Caller& caller, const std::string& name) {
  std::lock_guard hold(lock_);
  names_.push_front({caller.credential, caller.session, caller.conversation, name});
  if (names_.size() > kept) names_.pop_back();
}

std::optional<std::string> ClientNames::of(const Caller& caller) const {
  std::lock_guard hold(lock_);
  auto newest = [&](auto fits) -> std::optional<std::string> {
    auto found = std::ranges::find_if(
        names_, [&](const Given& each) { return each.credential == caller.credential && fits(each); });
    return found == names_.end() ? std::nullopt : std::optional(found->name);
  };
  std::optional<std::string> name =
      newest([&](const Given& each) { return each.session && each.session == caller.session; });
  if (!name) name = newest([&](const Given& each) { return each.conversation == caller.conversation; });
  return name ? name : newest([](const Given&) { return true; });
}

MCPServer::MCPServer(std::string version, std::vector<ToolDefinition> tools, ToolRunner& runner, ClientNames& names)
    : version_(std::move(version)),
      tools_(std::move(tools)),
      toolList_(listOf(tools_)),
      instructions_(instructions(std::ranges::count(tools_, "tabs", &ToolDefinition::name) > 0)),
      runner_(runner),
      names_(names) {}

std::string MCPServer::instructions(bool browser) {
  const std::string_view pages = browser
                                     ? "Web pages go in plim.browser (open_url with bundle_id plim.browser), off the "
                                       "person's screen; their Chrome only if asked."
                                     : "Web pages: open_url shows them in the person's own browser.";
  const std::string_view tab = browser ? " (plim.browser/<tab> for your tab)" : "";
  return fmt::format(
      R"(plim drives this Mac. One line per part, its name and when to use it; the tools and their results say the rest.
Order: recipes and trails (work kept on this Mac) first, then shell when status shows off_screen, then the screen.
Screen: observe or find for element ids, screenshot when the outline is not enough; batch for steps you know.
{}
The person: sign_in for a kept login, hand_over for what only they can do, comments for what they pinned for you.
summary: every action's one line for the person watching, in their language (e.g. "검색창에 날씨 입력").
observe: every action's outline after it: true whole, "delta" what changed, false none.
app: the bundle id the input is for, as after.bundle_id names it{}.
target: {{"element": "s3.e12"}} from observe or find, or {{"x", "y", "screenshot_id"}}; look adds a close shot of a point.
Secrets: {{{{secret:ID}}}} is a value hidden from you; pass it, or {{{{vault:name}}}}, where a field says they work.
Stuck: status when a call fails for no clear reason; report_need when plim lacks what you need.)",
      pages, tab);
}

std::optional<std::string> MCPServer::handle(std::string_view body, const Caller& caller) const {
  JSON request;
  try {
    request = JSON::parse(body);
  } catch (const Base::JSONError&) {
  }
  if (!request.object()) return written(error(JSON(), -32700, "parse error"));
  const std::string* method = text(request["method"]);
  const JSON* id = request["id"];
  if (!method || !id) return std::nullopt;
  return answer(*method, objectOr(request["params"], none), *id, caller);
}

std::string MCPServer::answer(const std::string& method, const JSON::Object& params, const JSON& id,
                              const Caller& caller) const {
  const JSON::Object& meta = objectOr(params.find("_meta"), none);
  const std::string* version = text(meta.find("io.modelcontextprotocol/protocolVersion"));
  if (version && std::ranges::find(modernVersions, *version) == modernVersions.end()) {
    return written(
        error(id, -32022, "Unsupported protocol version", JSON{{"supported", allVersions()}, {"requested", *version}}));
  }
  if (method == "tools/call") return call(params, id, caller);
  if (method == "tools/list") return answerOf(id, toolList_);
  return written(answerPlain(method, params, id, caller));
}

JSON MCPServer::answerPlain(const std::string& method, const JSON::Object& params, const JSON& id,
                            const Caller& caller) const {
  if (method == "ping") return success(id, JSON::Object());  // clients refuse any member here
  if (method == "initialize") return initialize(params, id, caller);
  if (method == "server/discover") {
    JSON serverInfo = {{"name", "plim"}, {"version", version_}};
    return complete(id, {{"supportedVersions", allVersions()},
                         {"capabilities", capabilities()},
                         {"instructions", instructions_},
                         {"_meta", JSON{{"io.modelcontextprotocol/serverInfo", serverInfo}}},
                         {"ttlMs", listLifeMs},
                         {"cacheScope", "private"}});
  }
  return error(id, -32601, "Method not found: " + method);
}

JSON MCPServer::initialize(const JSON::Object& params, const JSON& id, const Caller& caller) const {
  const std::string* asked = text(params.find("protocolVersion"));
  bool known = asked && std::ranges::find(legacyVersions, *asked) != legacyVersions.end();
  if (auto name = cleaned(text(objectOr(params.find("clientInfo"), none).find("name")))) {
    names_.keep(caller, *name);
  }
  return complete(id, {{"protocolVersion", known ? std::string_view(*asked) : legacyVersions.front()},
                       {"capabilities", capabilities()},
                       {"serverInfo", JSON{{"name", "plim"}, {"version", version_}}},
                       {"instructions", instructions_}});
}

std::string MCPServer::call(const JSON::Object& params, const JSON& id, const Caller& caller) const {
  const std::string* name = text(params.find("name"));
  bool listed = name && std::ranges::find(tools_, *name, &ToolDefinition::name) != tools_.end();
  if (!listed) return written(error(id, -32602, "Unknown tool: " + (name ? *name : "(none)")));
  Caller named = caller;
  const JSON::Object& client =
      objectOr(objectOr(params.find("_meta"), none).find("io.modelcontextprotocol/clientInfo"), none);
  if (!named.client) named.client = cleaned(text(client.find("name")));
  if (!named.client) named.client = names_.of(caller);
  ToolResult result = runner_.run(*name, objectOr(params.find("arguments"), none), named);
  return answerOf(id, result.encoded());
}

}  // namespace PlimMCP
