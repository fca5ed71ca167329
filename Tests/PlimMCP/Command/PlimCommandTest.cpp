#include "PlimMCP/Command/PlimCommand.h"

#include <gtest/gtest.h>

#include "PlimMCP/Tools/ToolCatalog.h"

using namespace PlimMCP;

namespace {

/// What a command line comes to: the request, or the text, or why it is wrong.
std::string asked(const std::vector<std::string>& words) {
  static const std::vector<ToolDefinition> tools = ToolCatalog::all();
  try {
    PlimCommand::Ask ask = PlimCommand::ask(words, tools);
    if (auto* call = std::get_if<PlimCommand::Ask::Call>(&ask.value)) {
      return call->tool + " " + JSON(call->arguments).encoded();
    }
    auto* text = std::get_if<PlimCommand::Ask::Text>(&ask.value);
    return text ? text->text : "history";
  } catch (const CommandUsage& usage) {
    return usage.what();
  }
}

}  // namespace

TEST(PlimCommand, ReadsTheCommandLine) {
  constexpr std::string_view jsonUsage = R"(--json takes one JSON object, e.g. --json '{"app": "com.apple.TextEdit"}')";
  struct Case {
    std::vector<std::string> words;
    std::string_view answer;
  };
  for (const Case& c : std::initializer_list<Case>{
           {{"type", "text=a=b", "app=5", "observe=5"}, R"(type {"app":"5","observe":"5","text":"a=b"})"},
           {{"type", "--json", R"({"text":"a"})", "text=b"}, R"(type {"text":"b"})"},
           {{"click", R"(target={"element":"s1.e2"})", "count=2", "look=Yes"},
            R"(click {"count":2,"look":true,"target":{"element":"s1.e2"}})"},
           {{"read_menu", "menu=File"}, R"(read_menu {"menu":"File"})"},
           {{"click", "count=twelve"}, "count is a number, not twelve"},
           {{"click", "look=maybe"}, "look is true or false, not maybe"},
           {{"click", "target"}, "target: arguments are name=value (plim help click lists them)"},
           {{"click", "=1"}, "=1: arguments are name=value (plim help click lists them)"},
           {{"tabs", "c=1"}, "tabs takes close, not c"},
           {{"status", "x=1"}, "status takes no arguments"},
           {{"type", "--json"}, jsonUsage},
           {{"type", "--json", "[1]"}, jsonUsage},
           {{"nosuch"}, "no tool nosuch; plim tools lists them"},
           {{"help", "nosuch"}, "no tool nosuch; plim tools lists them"},
           {{"history", "tools"}, "history"},
       }) {
    EXPECT_EQ(asked(c.words), c.answer);
  }
  EXPECT_EQ(asked({}), asked({"--help"}));
  EXPECT_TRUE(asked({"tools"}).starts_with("status  Permissions, frontmost app, displays, shell mode, and any prompt"));
  std::string help = asked({"help", "click"});
  EXPECT_NE(help.find("\n  count=<integer>\n"), std::string::npos) << help;
  EXPECT_NE(help.find("\n  target=<object> (required)\n\nplim drives a Linux desktop: Debian, X11."), std::string::npos)
      << help;
}

TEST(PlimCommand, AsksTheDoor) {
  EXPECT_EQ(PlimCommand::body({"status", {}}),
            R"({"id":1,"jsonrpc":"2.0","method":"tools/call","params":{"arguments":{},"name":"status"}})");
}

TEST(PlimCommand, PrintsTheAnswer) {
  using PlimCommand::Printed;
  struct Case {
    std::string_view answer;
    Printed printed;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"no", {.errors = "plim: the door's answer is not JSON\n", .exit = 3}},
           {R"({"id":1,"error":{"code":-32601}})", {.errors = "plim: error\n", .exit = 3}},
           {R"({"error":{"message":"Unknown tool: x"}})", {.errors = "plim: Unknown tool: x\n", .exit = 3}},
           {R"({"result":{}})", {.errors = "plim: the door's answer has no result\n", .exit = 3}},
           {R"({"result":{"content":[{"type":"text","text":"{\"a\":\"/\"}"}]}})", {.output = "{\"a\":\"/\"}\n"}},
           {R"({"result":{"isError":true,"content":[{"type":"text","text":"{\"a\":1}","data":"YQ=="},)"
            R"({"type":"image","data":"?"},{"type":"image","data":"YQ=="}]}})",
            {.output = "{\"a\":1,\"png_files\":[\"/tmp/plim-s1-1.png\"]}\n",
            .exit = 1,
            .files = {{"/tmp/plim-s1-1.png", "a"}}}},
       }) {
    EXPECT_EQ(PlimCommand::printed(c.answer, "/tmp/", "s1"), c.printed) << c.answer;
  }
}
