#include "PlimMCP/Dispatch/AgentTools.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/Eventually.h"
#include "Fakes/FakeRunner.h"
#include "PlimMCP/Calls/CallLog.h"
#include "PlimMCP/Runner/ResultPass.h"

using namespace PlimMCP;
using PlimCore::AgentCall;
using testing::HasSubstr;

namespace {
const std::map<std::string, std::string> oneSecret = {{"hunter2", "{{secret:a}}"}};
}

TEST(AgentTools, BindsTheCallerToItsCall) {
  FakeRunner fake;
  fake.caller.agent = "ann";
  fake.caller.conversation = "c1";
  fake.caller.phone = "p1";
  std::optional<PlimCore::Actor> seen;
  fake.session.sink.onPerform = [&](const PlimCore::Action&) { seen = *PlimCore::Actor::current.get(); };
  fake.call("open_app", R"({"bundle_id":"org.x"})");
  EXPECT_EQ(seen, fake.caller.actor(PlimCore::AgentDoor::local));
  EXPECT_EQ(seen->session(), (PlimCore::AgentSession{"c1", "p1"}));
  EXPECT_EQ(PlimCore::Actor::current.get(), nullptr);
}

TEST(AgentTools, TakesAnApplicationByItsNameEverywhere) {
  FakeRunner fake;
  fake.observer.ids = {{"gimp", "desktop.gimp"}};
  std::vector<std::string> wanted;
  fake.observer.onOutline = [&](const auto& wish) {
    wanted.push_back(wish.app.value_or(""));
    return fake.observer.snapshot;
  };
  fake.call("find", R"({"app":"gimp","text":"a"})");
  fake.call("observe", R"({"app":"gimp"})");
  EXPECT_EQ(wanted, std::vector<std::string>(2, "desktop.gimp"));
  fake.call("type", R"({"app":"gimp","text":"a"})");
  fake.call("batch", R"({"steps":[{"tool":"key","arguments":{"app":"gimp","key":"a"}}]})");
  fake.call("type", R"({"app":"unknown","text":"a"})");
  std::vector<std::string> roads;
  for (const auto& each : fake.session.sink.performed()) roads.push_back(each.road);
  EXPECT_EQ(roads, (std::vector<std::string>{"desktop.gimp", "desktop.gimp", "unknown"}));
}

/// Each of them comes on a connection of its own, and the first may have more to look at before it acts.
TEST(AgentTools, ActInTheOrderOfTheCalls) {
  struct SlowAtFirst : FakeObserver {
    std::optional<std::string> workplace(const PlimCore::Action& action, const App& said) override {
      if (action.as<PlimCore::Action::Type>()->text == "1") eventually(othersHaveCome);
      return said;
    }
    std::function<bool()> othersHaveCome;
  } observer;
  FakeRunner fake;
  fake.services.note = {};
  fake.services.calls = {};
  fake.services.observer = &observer;
  fake.caller.identity = "agent";
  CoreRunner& tools = fake.runner();
  std::atomic<bool> hasFirst = false;
  observer.othersHaveCome = [&] {
    hasFirst = true;
    return fake.session.clock.waitsUntil() > 0 || !fake.session.sink.performed().empty();
  };
  Base::Task first("first", [&] { tools.run("type", {{"text", "1"}, {"app", "org.x"}}, fake.caller); });
  ASSERT_TRUE(eventually([&] { return hasFirst.load(); }));
  tools.run("type", {{"text", "2"}, {"app", "org.x"}}, fake.caller);
  first.join();
  std::string typed;
  for (const auto& each : fake.session.sink.performed()) typed += each.action.as<PlimCore::Action::Type>()->text;
  EXPECT_EQ(typed, "12");
}

TEST(AgentTools, TellsWhenAnAgentReads) {
  FakeRunner fake;
  fake.call("secrets", "{}");
  fake.call("status", "{}");
  fake.call("open_app", R"({"bundle_id":"org.x"})");
  EXPECT_EQ(fake.reads, std::vector<std::string>{"secrets"});
}

TEST(AgentTools, ReadNothingWhileAgentsAreStopped) {
  FakeRunner fake;
  fake.observer.copied = {.text = "a letter"};
  fake.session.core.stopAgents(true);
  for (const char* tool : {"read_clipboard", "observe", "screenshot", "status", "comments"}) {
    EXPECT_THAT(fake.say(tool, "{}"), HasSubstr("nothing runs until they let them go on")) << tool;
  }
  fake.session.core.stopAgents(false);
  EXPECT_THAT(fake.say("read_clipboard", "{}"), HasSubstr("a letter"));
  fake.observer.onOutline = [&](const auto&) {
    fake.session.core.stopAgents(true);
    return fake.observer.snapshot;
  };
  EXPECT_THAT(fake.say("observe", "{}"), HasSubstr("the person stopped agents while this was under way"));
}

TEST(AgentTools, WaitForNobodyOnceAgentsAreStopped) {
  FakeRunner fake;
  fake.observer.onOutline = [&](const auto&) {
    fake.session.core.stopAgents(true);
    fake.session.core.stopAgents(false);
    EXPECT_TRUE(Base::currentStop().stop_requested());
    throw std::runtime_error("waited in vain");
    return fake.observer.snapshot;
  };
  EXPECT_THAT(fake.say("observe", "{}"), HasSubstr("the person stopped agents while this was under way"));
}

TEST(AgentTools, CountsTheCallsOfEachCaller) {
  FakeRunner fake;
  fake.call("open_app", R"({"bundle_id":"org.x"})");
  fake.session.clock.advance(90);
  fake.call("open_app", "{}");
  auto totals = fake.runner().usage.totals("token file");
  ASSERT_TRUE(totals);
  EXPECT_EQ(totals->calls, 2);
  EXPECT_EQ(totals->failed, 1);
  EXPECT_EQ(UsageBook::json("x", totals, fake.session.clock.now())["minutes"]->encoded(), "2");
  EXPECT_EQ(UsageBook::json("x", {}, 5).encoded(), R"({"caller":"x","calls":0})");
}

TEST(AgentTools, RecordsACallOnce) {
  FakeRunner fake;
  fake.caller.client = "client";
  fake.session.settings.shell = {.local = PlimCore::ShellMode::all};
  fake.session.clock.set(5000);
  fake.session.sink.onPerform = [&](const PlimCore::Action&) { fake.session.clock.advance(0.0005); };
  fake.call("open_url",
            R"({"url":"https://Example.org:8/x","bundle_id":"org.web","observe":false,"summary":"two\nlines"})");
  ASSERT_EQ(fake.calls.size(), 1);
  EXPECT_EQ(fake.calls[0], (AgentCall{.at = 5000,
                                      .client = "client",
                                      .credential = "token file",
                                      .way = "token-file",
                                      .tool = "open_url",
                                      .code = "ok",
                                      .about = "two lines · https://Example.org:8/x",
                                      .summary = "two lines",
                                      .app = "org.web",
                                      .site = "example.org",
                                      .ms = 1,
                                      .bytes = 23}));
  EXPECT_EQ(fake.lines, std::vector<std::string>{"mcp open_url ok 1 ms 23 B"});
  fake.call("shell", R"({"command":"xcodebuild test"})");
  EXPECT_EQ(fake.calls[1].head, "xcodebuild test");
}

TEST(AgentTools, RecordsNoSecret) {
  FakeRunner fake;
  PlainFilter filter(oneSecret);
  RunnerServices services = fake.services;
  AgentTools runner({.core = services.core,
                     .clock = services.clock,
                     .wall = services.wall,
                     .policy = services.policy,
                     .filter = filter,
                     .ids = services.ids,
                     .calls = services.calls});
  fake.session.settings.shell = {.local = PlimCore::ShellMode::all};
  fake.session.sink.onPerform = [](const PlimCore::Action&) { throw std::runtime_error("hunter2 is wrong"); };
  runner.run("shell", {{"command", "hunter2 hunter2"}, {"summary", "use hunter2"}}, fake.caller);
  Caller caller = fake.caller;
  logged(runner, caller, "batch", {}, [&] {
    return logged(runner, caller, "type", {}, [] { return ToolResult::failure("failed", "it holds hunter2"); });
  });
  for (const AgentCall& call : fake.calls) {
    EXPECT_EQ(Base::toJSON(call).encoded().find("hunter2"), std::string::npos) << Base::toJSON(call).encoded();
  }
}

TEST(AgentTools, MakesCallsInsideACallItsSteps) {
  FakeRunner fake;
  ToolResult result = logged(fake.runner(), fake.caller, "batch", {}, [&] {
    logged(fake.runner(), fake.caller, "click", {}, [&] {
      fake.session.clock.advance(20);
      PlimCore::CallSteps::note({"waited", "person", {}, 5});
      return ToolResult{};
    });
    logged(fake.runner(), fake.caller, "type", {}, []() -> ToolResult { throw ToolFailure("busy", "Later."); });
    return ToolResult{.structured = PlimCore::CallBudget::cap(1000), .isError = true};
  });
  EXPECT_EQ(result.structured.number(), 30) << "the steps use up the time of the whole call";
  ASSERT_EQ(fake.calls.size(), 1);
  EXPECT_EQ(fake.calls[0].code, "error");
  EXPECT_EQ(fake.calls[0].steps,
            (std::vector<PlimCore::CallStep>{
                {"waited", "person", {}, 5}, {"click", "ok", {}, 20000}, {"type", "busy", "Later.", 0}}));
  EXPECT_EQ(fake.lines.size(), 3);
}

TEST(AgentTools, TellsACallThatIsWithThePersonFromAFailure) {
  FakeRunner fake;
  for (const char* end : {"with_person", "closed"}) {
    logged(fake.runner(), fake.caller, "click", {}, [&] {
      return ToolResult{.structured = {{"code", "blocked"}, {"end", end}}, .isError = true};
    });
  }
  EXPECT_EQ(fake.calls[0].code, "with_person");
  EXPECT_EQ(fake.calls[1].code, "blocked");
}

TEST(ResultPass, HidesSecretsAndSaysSo) {
  struct Filter : PlainFilter {
    using PlainFilter::PlainFilter;
    std::vector<PlimCore::HiddenSecret> hidden(std::string_view text) const override {
      if (text.find("{{secret:a}}") == std::string_view::npos) return {};
      return {{{PlimCore::SecretRef::Kind::seen, "a"}, PlimCore::SecretWhy::key, {}}};
    }
  } filter(oneSecret);
  auto shown = [&](std::string_view tool, JSON answer, bool isError = false) {
    return passed({.structured = std::move(answer), .isError = isError}, tool, filter).structured.encoded();
  };
  constexpr std::string_view list = R"("hidden":[{"ref":"{{secret:a}}","why":"key"}])";
  EXPECT_EQ(shown("observe", {{"text", "x hunter2"}}), "{" + std::string(list) + R"(,"text":"x {{secret:a}}"})");
  EXPECT_EQ(shown("observe", JSON::Array{"hunter2"}), R"(["{{secret:a}}"])");
  EXPECT_EQ(shown("observe", {{"code", "hunter2"}}, true), R"({"code":"hunter2",)" + std::string(list) + "}");
  EXPECT_EQ(shown("secrets", {{"secrets", JSON::Array{JSON{{"name", "hunter2"}}}}}),
            R"({"secrets":[{"name":"hunter2"}]})");
}
