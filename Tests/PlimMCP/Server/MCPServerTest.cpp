#include "PlimMCP/Server/MCPServer.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <atomic>
#include <mutex>

#include "Base/Threads/Monitor.h"
#include "Fakes/Eventually.h"
#include "System/Net/Server.h"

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
  Sessions sessions;
  MCPServer server{"1.0", {tool("act", false), tool("look", true), tool("fail", false)}, echo, sessions};
  Caller caller = Caller::tokenFile();

  std::string ask(std::string_view body) { return server.handle({body}, caller).body.value_or("nothing"); }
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

/// Clients of the newer version read an error's status. To older ones a 404 would mean that their session is over.
TEST_F(MCPServerTest, AnswersEachVersionWithItsStatus) {
  struct Case {
    std::string_view body, version, method, name;
    int status;
    std::string_view says;
  };
  const std::string_view newer = R"("_meta":{"io.modelcontextprotocol/protocolVersion":"2026-07-28"})";
  const auto request = [&](std::string_view method, std::string_view params) {
    return fmt::format(R"({{"id":1,"method":"{}","params":{{{}}}}})", method, params);
  };
  const std::string list = request("tools/list", newer),
                    act = request("tools/call", fmt::format(R"({},"name":"act")", newer)),
                    unknown = request("prompts/list", newer), old = request("prompts/list", ""),
                    future = request("ping", R"("_meta":{"io.modelcontextprotocol/protocolVersion":"2030-01-01"})");
  for (const Case& c : std::initializer_list<Case>{
           {list, "", "", "", 200, "result"},
           {list, "2026-07-28", "tools/list", "", 200, "result"},
           {list, "2025-11-25", "", "", 400, "-32020"},
           {list, "2026-07-28", "tools/call", "", 400, "-32020"},
           {act, "2026-07-28", "tools/call", "act", 200, "result"},
           {act, "2026-07-28", "tools/call", "=?base64?YWN0?=", 200, "result"},
           {act, "2026-07-28", "tools/call", "look", 400, "-32020"},
           {old, "2026-07-28", "", "", 400, "-32602"},
           {future, "", "", "", 400, "-32022"},
           {unknown, "2026-07-28", "", "", 404, "-32601"},
           {old, "2025-11-25", "tools/list", "", 200, "-32601"},
           {"{", "2026-07-28", "", "", 400, "-32700"},
           {"{", "", "", "", 200, "-32700"},
       }) {
    const ToolAnswer answer = server.handle({c.body, c.version, c.method, c.name}, caller);
    EXPECT_EQ(answer.status, c.status) << c.body << c.version << c.method << c.name;
    EXPECT_NE(answer.body->find(c.says), std::string::npos) << *answer.body;
  }
}

/// Runs until it is stopped.
struct Endless : ToolRunner {
  ToolResult run(const std::string&, const JSON::Object&, const Caller& caller) override {
    begun++;
    Base::Answer<bool>().wait();
    std::lock_guard hold(lock_);
    ended_ = *caller.session;
    return {};
  }
  /// The session of the last call that has ended.
  std::string ended() {
    std::lock_guard hold(lock_);
    return ended_;
  }
  std::atomic<int> begun = 0;

 private:
  std::mutex lock_;
  std::string ended_;
};

TEST_F(MCPServerTest, EndsACallThatItsOwnClientCancels) {
  Endless endless;
  const MCPServer slow("1", {tool("act", false)}, endless, sessions);
  auto in = [&](const char* session) {
    Caller one = caller;
    one.session = session;
    return one;
  };
  auto call = [&](const char* session) {
    return Base::Task(session, [&, session] {
      slow.handle({R"({"id":1,"method":"tools/call","params":{"name":"act"}})"}, in(session));
    });
  };
  auto cancel = [&](const char* session) {
    slow.handle({R"({"method":"notifications/cancelled","params":{"requestId":1}})"}, in(session));
  };
  Base::Task first = call("first"), second = call("second");
  ASSERT_TRUE(eventually([&] { return endless.begun == 2; }));
  cancel("second");
  second.join();
  EXPECT_EQ(endless.ended(), "second");
  cancel("first");
  first.join();
}

/// Of ten places one agent has five, and the next finds one.
TEST_F(MCPServerTest, LeavesRoomForOtherAgents) {
  Endless endless;
  const MCPServer slow("1", {tool("act", false)}, endless, sessions, 10);
  std::stop_source ending;
  const auto withServer = System::Server::ending.with(ending.get_token());
  const auto call = [&](const std::string& credential) {
    Caller one = caller;
    one.credential = credential;
    one.session = "s";
    return slow.handle({R"({"id":1,"method":"tools/call","params":{"name":"act"}})"}, one).body.value_or("");
  };
  Base::Tasks all("call");
  const auto begin = [&](const std::string& credential) {
    const int before = endless.begun;
    all.start([&, credential] { call(credential); });
    EXPECT_TRUE(eventually([&] { return endless.begun == before + 1; }));
  };
  for (int i = 0; i < 5; i++) begin("many");
  EXPECT_NE(call("many").find("5 of your calls are under way"), std::string::npos);
  begin("other");
  EXPECT_EQ(slow.handle({R"({"id":1,"method":"ping"})"}, caller).body, R"({"id":1,"jsonrpc":"2.0","result":{}})");
  ending.request_stop();
}

TEST_F(MCPServerTest, TakesHalfACharacterForAnUnknownOne) {
  const std::string unknown = "\xef\xbf\xbd";
  struct Case {
    std::string sent, read;
  };
  for (const auto& [sent, read] : std::initializer_list<Case>{{R"(a\ud83d)", "a" + unknown},
                                                              {R"(\ude00b)", unknown + "b"},
                                                              {R"(\ud83d\ud83d\ude00)", unknown + "😀"},
                                                              {R"(\\ud83d\ud83d\n)", R"(\\ud83d)" + unknown + R"(\n)"},
                                                              {"a\xf0\x9f\x98", "a" + unknown}}) {
    EXPECT_EQ(result("tools/call", R"({"name":"act","arguments":{"text":")" + sent + R"("}})", "structuredContent"),
              R"({"arguments":{"text":")" + read + R"("},"client":"nobody","tool":"act"})")
        << sent;
  }
}

TEST_F(MCPServerTest, GoesOnWithoutAConnectionUnlessTheVersionSaysOtherwise) {
  Endless endless;
  const MCPServer slow("1", {tool("act", false)}, endless, sessions);
  caller.session = "s";
  std::stop_source server, connection;
  auto call = [&](std::string_view meta) {
    const std::string body = fmt::format(R"({{"id":1,"method":"tools/call","params":{{"name":"act"{}}}}})", meta);
    auto withServer = System::Server::ending.with(server.get_token());
    auto scope = Base::stoppingWith(connection.get_token());
    slow.handle({body}, caller);
  };
  connection.request_stop();
  call(R"(,"_meta":{"io.modelcontextprotocol/protocolVersion":"2026-07-28"})");
  Base::Task older("older", [&] { call(""); });
  ASSERT_TRUE(eventually([&] { return endless.begun == 2; }));
  server.request_stop();
  older.join();
}

TEST_F(MCPServerTest, AnswersAListOfRequests) {
  EXPECT_EQ(ask(R"([{"id":1,"method":"ping"},{"method":"ping"},{"id":2,"method":"no"}])"),
            R"([{"id":1,"jsonrpc":"2.0","result":{}},)"
            R"({"error":{"code":-32601,"message":"Method not found: no"},"id":2,"jsonrpc":"2.0"}])");
  EXPECT_EQ(ask(R"([{"method":"ping"}])"), "nothing");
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
  EXPECT_EQ(result("tools/call", R"({"name":"look"})", "structuredContent"), "missing")
      << "clients would show it alone";
}

TEST_F(MCPServerTest, RemembersWhoACallerSaidItIs) {
  ask(R"({"id":1,"method":"initialize","params":{"clientInfo":{"name":" Writer\n"}}})");
  auto client = [&](std::string_view params) {
    return *(*JSON::parse(result("tools/call", params, "structuredContent"))["client"]).string();
  };
  EXPECT_EQ(client(R"({"name":"act"})"), "Writer");
  EXPECT_EQ(client(R"({"name":"act","_meta":{"io.modelcontextprotocol/clientInfo":{"name":"Reader"}}})"), "Reader");
  ask(R"({"id":1,"method":"initialize","params":{"clientInfo":{"name":"Reader"}}})");
  EXPECT_EQ(client(R"({"name":"act"})"), "nobody") << "it may be either";
  caller.credential = "another";
  EXPECT_EQ(client(R"({"name":"act"})"), "nobody");
}

TEST_F(MCPServerTest, TellsClientsWhatToolsDo) {
  EXPECT_EQ(MCPServer::instructions().size(), 1222u);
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
