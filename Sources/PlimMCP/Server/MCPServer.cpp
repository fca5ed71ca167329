#include "PlimMCP/Server/MCPServer.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Session/CallOrder.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Texts/AgentText.h"

namespace PlimMCP {
namespace {

constexpr int listLifeMs = 3600000;

const JSON::Object none;

const JSON& capabilities() {
  static const JSON value = {{"tools", JSON{{"listChanged", false}}}};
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

/// The value that four hex digits at that place of the text have; 0 when there are none.
unsigned unitAt(std::string_view text, size_t at) {
  unsigned value = 0;
  if (text.size() < at + 4) return 0;
  const auto [end, error] = std::from_chars(text.data() + at, text.data() + at + 4, value, 16);
  return end == text.data() + at + 4 ? value : 0;
}

/// Agents cut their texts without care for the characters. Half of one counts as U+FFFD, be it in bytes or escaped.
std::string withoutHalves(std::string_view json) {
  constexpr std::string_view replacement = "\\ufffd";
  std::string whole = Base::repaired(json);
  for (size_t at = 0; (at = whole.find('\\', at)) != whole.npos;) {
    const unsigned unit = whole[at + 1] == 'u' ? unitAt(whole, at + 2) : 0;
    const bool isHalf = unit >= 0xd800 && unit < 0xe000;
    const unsigned next = isHalf && whole.compare(at + 6, 2, "\\u") == 0 ? unitAt(whole, at + 8) : 0;
    const bool isPair = unit < 0xdc00 && next >= 0xdc00 && next < 0xe000;
    if (isHalf && !isPair) whole.replace(at, replacement.size(), replacement);
    at += isPair ? 12 : 2;
  }
  return whole;
}

/// What a client sent; null when it is no JSON.
JSON read(std::string_view body) {
  const auto parsed = [](std::string_view text) -> std::optional<JSON> {
    try {
      return JSON::parse(text);
    } catch (const Base::JSONError&) {
      return std::nullopt;
    }
  };
  if (std::optional<JSON> message = parsed(body)) return *std::move(message);
  return parsed(withoutHalves(body)).value_or(JSON());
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

MCPServer::MCPServer(std::string version, std::vector<ToolDefinition> tools, ToolRunner& runner, Sessions& sessions,
                     size_t places)
    : version_(std::move(version)),
      tools_(std::move(tools)),
      toolList_(listOf(tools_)),
      instructions_(instructions(std::ranges::count(tools_, "tabs", &ToolDefinition::name) > 0)),
      runner_(runner),
      sessions_(sessions),
      running_(places) {}

std::string MCPServer::instructions(bool browser) {
  const std::string_view pages = browser
                                     ? "Web pages go in plim.browser (open_url with bundle_id plim.browser), off the "
                                       "person's screen; their Chrome only if asked."
                                     : "Web pages: open_url shows them in the person's own browser.";
  const std::string_view tab = browser ? " (plim.browser/<tab> for your tab)" : "";
  return fmt::format(
      R"(plim drives a Linux desktop: Debian, X11. One line per part, its name and when to use it; the tools and their results say the rest.
Order: recipes and trails (work kept here) first, then shell when status shows off_screen, then the screen.
Screen: observe or find for element ids, screenshot when the outline is not enough; batch for steps you know.
{}
The person: sign_in for a kept login, hand_over for what only they can do, comments for what they pinned for you.
summary: every action's one line for the person watching, in their language (e.g. "Type the weather into the search field").
observe: every action's outline after it: true whole, "delta" what changed, false none.
app: the bundle id the input is for, as after.bundle_id names it{}.
target: {{"element": "s3.e12"}} from observe or find, or {{"x", "y", "screenshot_id"}}; look adds a close shot of a point.
Secrets: {{{{secret:ID}}}} is a value hidden from you; pass it, or {{{{vault:name}}}}, where a field says they work.
Stuck: status when a call fails for no clear reason; report_need when plim lacks what you need.)",
      pages, tab);
}

ToolAnswer MCPServer::handle(const ToolRequest& request, const Caller& caller) const {
  const JSON message = read(request.body);
  const JSON::Array* list = message.array();
  return list && !list->empty() ? answerAll(*list, request, caller) : answerOne(message, request, caller);
}

/// One after the other, as their sender may rely on the order.
ToolAnswer MCPServer::answerAll(const JSON::Array& list, const ToolRequest& request, const Caller& caller) const {
  ToolAnswer all;
  std::string bodies;
  for (const JSON& each : list) {
    ToolAnswer one = answerOne(each, request, caller);
    if (one.body) bodies.append(bodies.empty() ? "[" : ",").append(*one.body);
    if (one.session) all.session = std::move(one.session);
  }
  if (!bodies.empty()) all.body = bodies + "]";
  return all;
}

ToolAnswer MCPServer::answerOne(const JSON& message, const ToolRequest& request, const Caller& caller) const {
  const JSON::Object& params = objectOr(message["params"], none);
  const bool isNewer = RequestStyle::isNewer(request, params);
  if (!message.object()) return {written(error(JSON(), -32700, "parse error")), isNewer ? 400 : 200};
  const std::string* method = text(message["method"]);
  const JSON* id = message["id"];
  const JSON* cancelled = method && *method == "notifications/cancelled" ? params.find("requestId") : nullptr;
  if (cancelled) running_.cancel(caller, *cancelled);
  if (!method || !id) return {};
  if (auto refusal = RequestStyle::refusal(request, *method, params)) {
    return {written(error(*id, refusal->code, refusal->message, std::move(refusal->data))), 400};
  }
  return answer({*method, params, *id, caller}, isNewer);
}

ToolAnswer MCPServer::answer(const Asked& asked, bool isNewer) const {
  const auto& [method, params, id, caller] = asked;
  if (method == "tools/call") return {call(asked, isNewer)};
  if (method == "tools/list") return {answerOf(id, toolList_)};
  if (method == "ping") return {written(success(id, JSON::Object()))};  // clients refuse any member here
  if (method == "initialize") return initialize(asked);
  if (method == "server/discover") {
    JSON serverInfo = {{"name", "plim"}, {"version", version_}};
    return {written(complete(id, {{"supportedVersions", RequestStyle::allVersions()},
                                  {"capabilities", capabilities()},
                                  {"instructions", instructions_},
                                  {"_meta", JSON{{"io.modelcontextprotocol/serverInfo", serverInfo}}},
                                  {"ttlMs", listLifeMs},
                                  {"cacheScope", "private"}}))};
  }
  return {written(error(id, -32601, "Method not found: " + method)), isNewer ? 404 : 200};
}

ToolAnswer MCPServer::initialize(const Asked& asked) const {
  const std::string* version = text(asked.params.find("protocolVersion"));
  const bool known = version && std::ranges::count(RequestStyle::older, *version) > 0;
  const std::optional<std::string> name = cleaned(text(objectOr(asked.params.find("clientInfo"), none).find("name")));
  JSON answer =
      complete(asked.id, {{"protocolVersion", known ? std::string_view(*version) : RequestStyle::older.front()},
                          {"capabilities", capabilities()},
                          {"serverInfo", JSON{{"name", "plim"}, {"version", version_}}},
                          {"instructions", instructions_}});
  return {.body = written(answer), .session = sessions_.begin(asked.caller, name)};
}

std::string MCPServer::call(const Asked& asked, bool isNewer) const {
  const auto& [method, params, id, caller] = asked;
  const std::string* name = text(params.find("name"));
  bool listed = name && std::ranges::find(tools_, *name, &ToolDefinition::name) != tools_.end();
  if (!listed) return written(error(id, -32602, "Unknown tool: " + (name ? *name : "(none)")));
  Caller named = caller;
  const JSON::Object& client =
      objectOr(objectOr(params.find("_meta"), none).find("io.modelcontextprotocol/clientInfo"), none);
  if (!named.client) named.client = cleaned(text(client.find("name")));
  const Sessions::Calling calling(sessions_, named);
  named.settle(calling.agent());  // before the name may become a guess
  if (!named.client) named.client = sessions_.nameOf(caller);
  const RunningCalls::Running running(running_, caller, id, isNewer);
  if (running.crowd()) {
    const std::string why = fmt::format(
        "{} of your calls are under way, and other agents need room too; nothing was done. Make this call again when "
        "some of them have ended",
        *running.crowd());
    return answerOf(id, ToolResult::failure("busy", why).encoded());
  }
  const auto connection = PlimCore::CallClient::gone.with(Base::currentStop());
  const auto scope = Base::stoppingWith(running.stop());
  const auto number = PlimCore::CallOrder::number.with(id.number());
  ToolResult result = runner_.run(*name, objectOr(params.find("arguments"), none), named);
  return answerOf(id, result.encoded());
}

}  // namespace PlimMCP
