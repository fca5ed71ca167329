#include "PlimMCP/Calls/CallTrace.h"

#include <gtest/gtest.h>

using namespace PlimMCP;
using PlimCore::AgentCall;

TEST(CallTrace, TellsOfACall) {
  AgentCall call = {.at = 1735787045.678,
                    .client = "  claude ",
                    .credential = "token file",
                    .agent = " ",
                    .way = "token-file",
                    .tool = "shell",
                    .code = "asked",
                    .ms = 12,
                    .steps = {{"waited", "person", {}, 120}, {"waited", "person"}, {"click", "ok", {}, 5}}};
  std::string text = Base::toJSON(CallTrace::of(call, "id")).encoded();
  EXPECT_EQ(text, R"({"distinct_id":"claude","event":"shell.command","properties":{"agent":" ","client":"claude",)"
                  R"j("code":"asked","door":"mcp","head":"(other)","ms":12,"result":"waiting","tool":"shell",)j"
                  R"("via":"token-file","waited_ms":120},"timestamp":"2025-01-02T03:04:05.678Z","uuid":"id"})");
  call = {.door = PlimCore::AgentDoor::remote, .client = "  ", .tool = "shell_job", .code = "denied"};
  CallTrace trace = CallTrace::of(call, "id");
  EXPECT_EQ(trace.distinct_id, "plim.remote");
  EXPECT_EQ(trace.properties.encoded(),
            R"({"code":"denied","door":"remote","ms":0,"result":"failed","tool":"shell_job"})");
}

TEST(CallTrace, TellsOfThePerson) {
  CallTrace trace = CallTrace::of({.action = "click", .waitedMs = 1, .ms = 2, .agentsBusy = 3, .ok = true}, 0, "id");
  EXPECT_EQ(CallTrace::body({trace}),
            R"({"batch":[{"distinct_id":"plim.person","event":"human.action","properties":{"agents_busy":3,)"
            R"("code":"ok","ms":2,"tool":"click","waited_ms":1},"timestamp":"1970-01-01T00:00:00.000Z",)"
            R"("uuid":"id"}]})");
}

TEST(CallTrace, MakesIDsInTheOrderOfTime) {
  EXPECT_EQ(CallTrace::uuid7(0, std::string(10, '\0')), "00000000-0000-7000-8000-000000000000");
  EXPECT_EQ(CallTrace::uuid7(0x10123456789AB, std::string(12, '\xff')), "01234567-89ab-7fff-bfff-ffffffffffff");
}

TEST(CallTrace, UnderstandsTheCollector) {
  using Reply = CallTrace::Reply;
  EXPECT_EQ(CallTrace::reply(204, ""), (Reply{Reply::Taken{}}));
  EXPECT_EQ(CallTrace::reply(413, "big"), (Reply{Reply::Refused{"413 big"}}));
  EXPECT_EQ(CallTrace::reply(0, ""), (Reply{Reply::Later{"0 "}}));
  EXPECT_EQ(CallTrace::reply(500, std::string(199, 'a') + "é"),
            (Reply{Reply::Later{"500 " + std::string(199, 'a') + "\uFFFD"}}));
}
