#include "PlimMCP/Door/ToolDoor.h"

#include <gtest/gtest.h>

using namespace PlimMCP;

namespace {

/// Says who calls.
struct Who : ToolRunner {
  ToolResult run(const std::string&, const JSON::Object&, const Caller& caller) override {
    return {.structured = {{"subject", caller.subject},
                           {"conv", caller.conversation.value_or("")},
                           {"client", caller.client.value_or("")},
                           {"identity", caller.identity}}};
  }
};

struct AgentDoorTest : testing::Test {
  Who who_;
  Sessions sessions;
  MCPServer server{"1", {{.name = "who"}}, who_, sessions};
  ToolDoor door{server};

  AgentDoorTest() { door.openTo("secret"); }

  HTTPResponse ask(std::string method, std::string path, std::map<std::string, std::string, std::less<>> headers = {},
                   std::string body = R"({"id":1,"method":"ping"})") {
    return door.respond({std::move(method), std::move(path), std::move(headers), std::move(body)});
  }
};

}  // namespace

TEST_F(AgentDoorTest, FindsTheWay) {
  std::string authorization = "Bearer secret", stranger = "Bearer secreT", local = "http://localhost:3000",
              page = "https://page.example";
  struct Case {
    std::string method, path;
    std::map<std::string, std::string, std::less<>> headers;
    int status;
    std::string_view body;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"POST", "/mcp", {{"authorization", authorization}}, 200, R"({"id":1,"jsonrpc":"2.0","result":{}})"},
           {"POST", "/mcp?x=1", {{"authorization", authorization}, {"origin", local}}, 200, "result"},
           {"POST", "/mcp", {{"authorization", authorization}, {"origin", page}}, 403, "Origin"},
           {"POST", "/mcp", {{"authorization", authorization}, {"origin", "null"}}, 403, "Origin"},
           {"GET", "/mcp", {{"authorization", authorization}}, 405, "POST, DELETE /mcp"},
           {"POST", "/mcp", {}, 401, "no_key"},
           {"POST", "/mcp", {{"authorization", "Basic x"}}, 401, "no_key"},
           {"POST", "/mcp", {{"authorization", stranger}}, 401, R"("error":"unknown_key")"},
           {"GET", "/healthz", {{"origin", page}}, 200, "ok"},
           {"POST", "/healthz", {}, 405, "GET /healthz"},
           {"GET", "/mcp/", {}, 404, ""},
           {"GET", "/", {}, 404, ""},
       }) {
    HTTPResponse response = ask(c.method, c.path, c.headers);
    EXPECT_EQ(response.status, c.status) << c.method << " " << c.path;
    EXPECT_NE(response.body.find(c.body), std::string::npos) << response.body;
  }
  EXPECT_EQ(ask("POST", "/mcp", {}).headers["WWW-Authenticate"], "Bearer");
  EXPECT_EQ(ask("GET", "/mcp", {}).headers["Allow"], "POST, DELETE");
}

TEST_F(AgentDoorTest, AnswersNotificationsWithoutABody) {
  HTTPResponse response =
      ask("POST", "/mcp", {{"authorization", "bearer secret"}}, R"({"method":"notifications/initialized"})");
  EXPECT_EQ(response.status, 202);
  EXPECT_EQ(response.body, "");
}

/// Two clients with one token are two agents, and stay the same two when the host starts anew.
TEST_F(AgentDoorTest, KnowsEachAgentByItsSession) {
  auto begin = [&](const std::string& name) {
    return ask("POST", "/mcp", {{"authorization", "Bearer secret"}},
               R"({"id":1,"method":"initialize","params":{"clientInfo":{"name":")" + name + R"("}}})")
        .headers["Mcp-Session-Id"];
  };
  const std::string ann = begin("Ann"), ben = begin("Ben");
  struct Agent {
    std::string client, identity;
  };
  auto who = [&](std::map<std::string, std::string, std::less<>> headers, const std::string& meta = "{}") {
    headers["authorization"] = "Bearer secret";
    const HTTPResponse response =
        ask("POST", "/mcp", headers, R"({"id":1,"method":"tools/call","params":{"name":"who","_meta":)" + meta + "}}");
    EXPECT_FALSE(response.headers.contains("Mcp-Session-Id")) << "only an introduction begins one";
    const JSON said = *(*JSON::parse(response.body)["result"])["structuredContent"];
    return Agent{*said.textAt("client"), *said.textAt("identity")};
  };
  const Agent first = who({{"mcp-session-id", ann}}), second = who({{"mcp-session-id", ben}});
  EXPECT_EQ(first.client, "Ann");
  EXPECT_EQ(second.client, "Ben");
  EXPECT_NE(first.identity, second.identity);
  EXPECT_NE(who({{"mcp-session-id", ann}, {"x-conv", "2"}}).identity, first.identity);

  // A client of the newer version has no session, but names itself in each call.
  const auto named = [](const std::string& name) {
    return R"({"io.modelcontextprotocol/clientInfo":{"name":")" + name + R"("}})";
  };
  EXPECT_EQ(who({}, named("Cleo")).identity, who({}, named("Cleo")).identity);
  EXPECT_NE(who({}, named("Cleo")).identity, who({}, named("Dan")).identity);
  EXPECT_EQ(who({}).client, "") << "it may be either";

  Sessions others;
  MCPServer later("2", {{.name = "who"}}, who_, others);
  ToolDoor restarted(later);
  restarted.openTo("secret");
  const std::string again = restarted
                                .respond({"POST",
                                          "/mcp",
                                          {{"authorization", "Bearer secret"}, {"mcp-session-id", ann}},
                                          R"({"id":1,"method":"tools/call","params":{"name":"who"}})"})
                                .body;
  EXPECT_NE(again.find("Ann"), std::string::npos);
  EXPECT_NE(again.find(first.identity), std::string::npos);
}

TEST_F(AgentDoorTest, TellsTheToolsWhoCalls) {
  door.recognise([](const std::string& token) {
    return token == "key" ? std::optional(Caller{"key", "k1", Caller::Way::agentKey}) : std::nullopt;
  });
  HTTPResponse response = ask("POST", "/mcp", {{"authorization", "Bearer key"}, {"x-conv", "c"}, {"x-phone", "p"}},
                              R"({"id":1,"method":"tools/call","params":{"name":"who"}})");
  EXPECT_NE(response.body.find(R"("structuredContent":{"client":"","conv":"c","identity":")"), std::string::npos)
      << response.body;
}

TEST_F(AgentDoorTest, TakesRoutesOfOthers) {
  door.add({"/files/", "",
            [](const HTTPRequest& request) { return HTTPResponse::text(200, request.method + " " + request.path); }});
  EXPECT_EQ(ask("PUT", "/files/abc").body, "PUT /files/abc");
  EXPECT_EQ(ask("PUT", "/files").status, 404);
}
