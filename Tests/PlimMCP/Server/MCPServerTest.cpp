#include "PlimMCP/Server/MCPServer.h"

#include <gtest/gtest.h>

using namespace PlimMCP;

namespace {

/// Answers with the name, the arguments and the client's name, as a tool would see them.
struct Echo : ToolRunner {
  ToolResult run(const std::string& name, const JSON::Object& arguments, const Caller& caller) override {
    if (name == "fail") return ToolResult::failure("denied", "No.");
    return {.structured = {{"tool", name}, {"arguments", arguments}, {"client", caller.client.value_or("nobody")}},
            .pngs = std::vector<std::string>(name == "look" ? 2 : 0, "\x89PNG")};
  }
};

struct MCPServerTest : testing::Test {
  ToolDefinition tool(std::string name, bool readOnly) { return {name, "Does it.", readOnly, true, JSON::Object()}; }

  Echo echo;
  ClientNames names;
  MCPServer server{"1.0", {tool("act", false), tool("look", true), tool("fail", false)}, echo, names};
  Caller caller = Caller::tokenFile();

  std::string ask(std::string_view body) { return server.handle(body, caller).value_or("nothing"); }
  /// A member of the answer to a method, as JSON text.
  std::string result(std::string_view method, std::string_view params, std::string_view member) {
    JSON answer = JSON::parse(ask(R"({"jsonrpc":"2.0","id":1,"method":")" + std::string(method) + R"(","params":)" +
                                  std::string(params) + "}"));
    const JSON* found = answer["result"] ? (*answer["result"])[member] : answer["error"];
    return found ? found->encoded() : "missing";
  }
};

}  // namespace

TEST_F(MCPServerTest, AnswersRequestsAndNothingElse) {
  struct Case {
    std::string_view body, answer;
  };
  constexpr std::string_view parseError =
      R"({"error":{"code":-32700,"message":"parse error"},"id":null,"jsonrpc":"2.0"})";
  for (const Case& c : std::initializer_list<Case>{
           {R"({"id":null,"method":"ping"})", R"({"id":null,"jsonrpc":"2.0","result":{}})"},
           {R"({"id":9007199254740993,"method":"ping"})", R"({"id":9007199254740993,"jsonrpc":"2.0","result":{}})"},
           {R"({"method":"ping"})", "nothing"},
           {R"({"id":7,"params":{}})", "nothing"},
           {R"({"id":7,"method":4})", "nothing"},
           {"[]", parseError},
           {"42", parseError},
           {"{", parseError},
           {R"({"id":"a","method":"Ping"})",
            R"({"error":{"code":-32601,"message":"Method not found: Ping"},"id":"a","jsonrpc":"2.0"})"},
       }) {
    EXPECT_EQ(ask(c.body), c.answer) << c.body;
  }
}

TEST_F(MCPServerTest, AgreesOnAVersion) {
  for (auto [asked, given] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
           {R"("2025-06-18")", R"("2025-06-18")"}, {R"("2026-07-28")", R"("2025-11-25")"}, {"5", R"("2025-11-25")"}}) {
    EXPECT_EQ(result("initialize", R"({"protocolVersion":)" + std::string(asked) + "}", "protocolVersion"), given);
  }
  auto meta = [](std::string_view version) {
    return R"({"_meta":{"io.modelcontextprotocol/protocolVersion":)" + std::string(version) + "}}";
  };
  EXPECT_EQ(result("tools/list", meta(R"("2026-07-28")"), "cacheScope"), R"("private")");
  EXPECT_EQ(result("tools/list", meta("7"), "cacheScope"), R"("private")");
  EXPECT_EQ(result("tools/list", meta(R"("2025-06-18")"), "cacheScope"),
            R"({"code":-32022,"data":{"requested":"2025-06-18","supported":["2026-07-28","2025-11-25","2025-06-18",)"
            R"("2025-03-26"]},"message":"Unsupported protocol version"})");
}

TEST_F(MCPServerTest, CallsOnlyListedTools) {
  EXPECT_EQ(result("tools/call", R"({"name":"act","arguments":{"a":1}})", "structuredContent"),
            R"({"arguments":{"a":1},"client":"nobody","tool":"act"})");
  EXPECT_EQ(result("tools/call", R"({"name":"act","arguments":[1]})", "structuredContent"),
            R"({"arguments":{},"client":"nobody","tool":"act"})");
  EXPECT_EQ(result("tools/call", R"({"name":"fail"})", "isError"), "true");
  EXPECT_EQ(result("tools/call", "{}", ""), R"x({"code":-32602,"message":"Unknown tool: (none)"})x");
  EXPECT_EQ(result("tools/call", R"({"name":"keep"})", ""), R"({"code":-32602,"message":"Unknown tool: keep"})");
  JSON content = JSON::parse(result("tools/call", R"({"name":"look"})", "content"));
  ASSERT_EQ(content.array()->size(), 3u);
  EXPECT_EQ((*content.array())[2].encoded(), R"({"data":"iVBORw==","mimeType":"image/png","type":"image"})");
}

TEST_F(MCPServerTest, RemembersWhoACallerSaidItIs) {
  ask(R"({"id":1,"method":"initialize","params":{"clientInfo":{"name":" Writer\n"}}})");
  auto client = [&](std::string_view params) {
    return *(*JSON::parse(result("tools/call", params, "structuredContent"))["client"]).string();
  };
  EXPECT_EQ(client(R"({"name":"act"})"), "Writer");
  EXPECT_EQ(client(R"({"name":"act","_meta":{"io.modelcontextprotocol/clientInfo":{"name":"Reader"}}})"), "Reader");
  caller.credential = "another";
  EXPECT_EQ(client(R"({"name":"act"})"), "nobody");
}

TEST_F(MCPServerTest, TellsClientsWhatToolsDo) {
  EXPECT_EQ(MCPServer::instructions().size(), 1213u);
  EXPECT_EQ(MCPServer::instructions(false).find("plim.browser"), std::string::npos);
  JSON tools = JSON::parse(result("tools/list", "{}", "tools"));
  EXPECT_EQ((*tools.array())[0].encoded(),
            R"({"annotations":{"destructiveHint":true},"description":"Does it.","inputSchema":{},"name":"act"})");
  EXPECT_EQ((*tools.array())[1]["annotations"]->encoded(), R"({"readOnlyHint":true})");
}

TEST(ToolResult, IsJSONWhateverTheNamesInItHold) {
  const ToolResult result{.structured = {{"title", "a\xE9"}}};
  EXPECT_EQ(*(*JSON::parse(result.encoded())["structuredContent"])["title"], JSON("a\uFFFD"));
}

TEST(ToolResult, IsWrittenAfreshWhenItChanged) {
  ToolResult result{.structured = {{"a", "\"/é"}}};
  EXPECT_EQ(result.encoded(), R"j({"content":[{"text":"{\"a\":\"\\\"/é\"}","type":"text"}],"isError":false,)j"
                              R"j("resultType":"complete","structuredContent":{"a":"\"/é"}})j");
  result.structured = {{"a", 2}};
  EXPECT_EQ(result.text(), R"({"a":2})");
  result.structured = 5;
  EXPECT_EQ(result.text(), "5");
}
