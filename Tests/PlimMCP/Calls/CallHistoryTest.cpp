#include "PlimMCP/Calls/CallHistory.h"

#include <gtest/gtest.h>

using namespace PlimMCP;
using PlimCore::AgentCall;

namespace {

std::string refusal(const std::vector<std::string>& words) {
  try {
    CallHistoryAsk::parse(words);
    return "taken";
  } catch (const CommandUsage& usage) {
    std::string text = usage.what();
    return text.substr(0, text.find('\n'));
  }
}

std::string shown(const std::vector<std::string>& words, const std::vector<AgentCall>& calls) {
  return callHistory(CallHistoryAsk::parse(words), calls, 10000, 600);
}

AgentCall call(double at, std::string tool, std::string code = "ok") {
  return {.at = at, .client = "claude", .tool = std::move(tool), .code = std::move(code), .ms = 1500, .bytes = 1500};
}

}  // namespace

TEST(CallHistory, ReadsWhatIsAsked) {
  using View = CallHistoryAsk::View;
  EXPECT_EQ(CallHistoryAsk::parse({}), CallHistoryAsk());
  EXPECT_EQ(CallHistoryAsk::parse({"tools", "hours=2"}), (CallHistoryAsk{.view = View::tools, .hours = 2}));
  EXPECT_EQ(CallHistoryAsk::parse({"tools", "run=+2"}), (CallHistoryAsk{.view = View::calls, .run = 2}));
  EXPECT_EQ(CallHistoryAsk::parse({"failed=YES", "tool=a=b"}), (CallHistoryAsk{.tool = "a=b", .failed = true}));
  for (auto [word, message] : std::initializer_list<std::pair<std::string, std::string_view>>{
           {"hours=0", "hours is a number above 0, not 0"},
           {"hours=abc", "hours is a number above 0, not abc"},
           {"run=0", "run is 1 or more, not 0"},
           {"limit=5", "plim history takes hours, tool, failed and run, not limit"},
           {"hours", "hours: plim history takes name=value"},
           {"hours=", "hours=: plim history takes name=value"},
           {"help", "plim history [runs|tools|calls] [hours=N] [tool=NAME] [failed=true] [run=N]"}}) {
    EXPECT_EQ(refusal({word}), message);
  }
  EXPECT_EQ(refusal({"tools", "tools"}), "tools: plim history takes name=value");
}

TEST(CallHistory, ShowsRuns) {
  std::vector<AgentCall> calls = {call(1000, "find", "not_found"), call(1010, "find", "not_found"),
                                  call(9000, "screenshot", "asked")};
  calls[0].steps = {{"waited", "person"}, {"waited", "person"}, {"a", "1"}, {"b", "1"}, {"c", "1"}, {"d", "1"}};
  EXPECT_EQ(
      shown({}, calls),
      "#1 17 min ago claude: 1 calls, 0 failed, 1 screenshots, 2 s in plim of 2 s, 1 KB back\n"
      "#2 2.5 h ago claude: 2 calls, 2 failed, 2 find matched nothing, 1 same failure again, 3 s in plim of 12 s, "
      "2 KB back\n    detours: waited person ×2, a 1 ×1, b 1 ×1, c 1 ×1");
  EXPECT_EQ(shown({"hours=0.1"}, calls), "no calls in the last 0.1 h");
}

TEST(CallHistory, ShowsToolsAndCalls) {
  std::vector<AgentCall> calls = {call(9990, "click", "covered"), call(9991, "click"), call(9992, "click", "asked"),
                                  call(9993, "type", "busy")};
  calls[0].reason = "It is covered.";
  calls[0].about = "press OK";
  calls[0].images = 1;
  calls[0].steps = {{"waited", "person", "long", 20}};
  EXPECT_EQ(shown({"tools"}, calls),
            "click  3 calls, 1 failed (33%): covered 1, 1 waiting (not failures): asked 1, p50 1500 ms, p90 1500 ms\n"
            "type  1 calls, 0 failed, 1 waiting (not failures): busy 1, p50 1500 ms, p90 1500 ms");
  EXPECT_EQ(shown({"calls", "failed=1", "tool=click"}, calls),
            "10 s ago click covered 1500 ms 1500 B 1 img  [press OK]\n    why: It is covered.\n"
            "    · waited person 20 ms: long\n8 s ago click asked 1500 ms 1500 B");
  EXPECT_EQ(shown({"run=3"}, calls), "there are 1 runs in the last 24 h");
  EXPECT_EQ(shown({"calls", "tool=menu"}, calls), "no such calls in the last 24 h");
}
