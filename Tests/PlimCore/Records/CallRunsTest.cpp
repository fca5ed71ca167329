#include "PlimCore/Records/CallRuns.h"

#include <gtest/gtest.h>

using namespace PlimCore;

namespace {

AgentCall call(double at, std::string tool, std::string code = "ok", int64_t ms = 0) {
  return {.at = at, .tool = std::move(tool), .code = std::move(code), .ms = ms};
}

TEST(CallRuns, EndWithALongPause) {
  std::vector<AgentCall> calls = {call(1300, "c"), call(0, "a", "ok", 1000), call(601, "b")};
  calls.push_back(call(300, "other"));
  calls.back().credential = "key";
  std::vector<CallRun> runs = CallRuns::runs(calls, 600);
  ASSERT_EQ(runs.size(), 3u);
  EXPECT_EQ(runs[0].calls, (std::vector{calls[1], calls[2]}));
  EXPECT_EQ(runs[1].calls, (std::vector{calls[3]}));
  EXPECT_EQ(runs[2].start(), 1300);
  EXPECT_EQ(CallRun{}.end(), 0);
}

TEST(CallRuns, TellWhatWentWrong) {
  CallRun run;
  run.calls = {call(0, "find", "not_found"), call(1, "find", "not_found"), call(2, "find", "not_found"),
               call(3, "click", "screen_busy"), call(4, "click", "screen_busy")};
  run.calls[2].about = "Send";
  run.calls[0].steps = {{"waited", "lane"}, {"behind", "ok"}, {"waited", "lane"}};
  run.calls[1].steps = {{"a", "b"}};
  EXPECT_EQ(run.failed(), 3);
  EXPECT_EQ(run.notFound(), 3);
  EXPECT_EQ(run.repeats(), std::vector{run.calls[1]});
  EXPECT_EQ(run.detours(),
            (std::vector<std::pair<std::string, int64_t>>{{"waited lane", 2}, {"a b", 1}, {"behind ok", 1}}));
}

TEST(CallRuns, SumUpEachTool) {
  std::vector<ToolTally> tools =
      CallRuns::tools({call(0, "type", "ok", 7), call(0, "click", "ok", 40), call(0, "click", "asked", 10),
                       call(0, "click", "denied", 20), call(0, "click", "denied", 30), call(0, "key", "ok", 7)});
  ASSERT_EQ(tools.size(), 3u);
  EXPECT_EQ(tools[0], (ToolTally{"click", 4, {{"denied", 2}}, {{"asked", 1}}, 30, 40}));
  EXPECT_EQ(tools[1], (ToolTally{"key", 1, {}, {}, 7, 7}));
  EXPECT_EQ(tools[0].failed() + tools[0].waiting(), 3);
}

}  // namespace
