#include "PlimMCP/Shell/ShellPasses.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"

using namespace PlimMCP;
using PlimCore::ShellOutput;

namespace {

/// A command that runs until a test ends it.
struct LongJob : PlimCore::ShellJob {
  ShellOutput output(double) override { return now; }
  void end(PlimCore::ShellEnd) override { now.running = false; }
  ShellOutput now{.exitCode = -1, .stdout_ = "half", .running = true};
};

struct Passes : testing::Test {
  Passes() {
    fake.session.settings.shell.local = PlimCore::ShellMode::all;
    fake.services.passes = &passes;
    fake.services.address = "http://127.0.0.1:9/mcp";
    fake.caller.credential = "key 7";
    fake.session.sink.onShell = [this](const std::string&, const PlimCore::Environment& environment) {
      token = environment.at("PLIM_TOKEN");
      door = environment.at("PLIM_DOOR");
      caller = passes.caller(token);
      return job;
    };
  }

  FakeRunner fake;
  ShellPasses passes{fake.session.policy, fake.session.clock};
  std::shared_ptr<PlimCore::ShellJob> job = std::make_shared<PlimCore::EndedJob>(ShellOutput{});
  std::string token, door;
  std::optional<Caller> caller;  ///< whom the token stood for while the command ran
};

TEST_F(Passes, HoldOnlyWhileTheirAgentsCredentialDoes) {
  bool holds = true;
  fake.caller.holds = [&] { return holds; };
  fake.caller.conversation = "c1";
  const std::string pass = passes.issue(fake.caller), other = passes.issue(Caller::tokenFile());
  EXPECT_EQ(passes.caller(pass)->conversation, "c1");
  holds = false;
  EXPECT_FALSE(passes.caller(pass));
  EXPECT_TRUE(passes.caller(other));
}

TEST_F(Passes, ACommandCallsAsItsAgentUntilItEnds) {
  EXPECT_EQ(fake.say("shell", R"({"command":"plim status"})"), R"({"exit_code":0,"stderr":"","stdout":""})");
  EXPECT_EQ(door, "http://127.0.0.1:9/mcp");
  EXPECT_EQ(token.size(), 64);
  ASSERT_TRUE(caller);
  EXPECT_EQ(caller->credential, "key 7");
  EXPECT_FALSE(passes.caller(token));
}

TEST_F(Passes, ACommandThatGoesOnKeepsItsPass) {
  job = std::make_shared<LongJob>();
  fake.session.sink.onPerform = [&](const auto&) { fake.session.clock.advance(200); };  // as long as the person took
  JSON started = fake.call("shell", R"({"command":"sleep 9"})").structured;
  const std::string id = *started["job"]->string();
  fake.session.clock.advance(290);
  EXPECT_TRUE(passes.caller(token)) << "its time began with the command";
  EXPECT_FALSE(passes.caller(token.substr(1)));

  JSON wait = {{"job", id}, {"stop", "yes"}};
  EXPECT_TRUE(fake.call("shell_job", wait.encoded()).structured["running"]);
  EXPECT_TRUE(passes.caller(token));
  JSON stop = {{"job", id}, {"stop", true}};
  EXPECT_EQ(fake.say("shell_job", stop.encoded()), R"({"exit_code":-1,"stderr":"","stdout":"half","stopped":true})");
  EXPECT_FALSE(passes.caller(token));
  EXPECT_EQ(fake.say("shell_job", stop.encoded()),
            "not_found: shell job " + id +
                " is unknown or too old. A job is gone once read to its end; run the command again if you need it.");
}

TEST_F(Passes, AForgottenCommandLosesItsPassInTheEnd) {
  job = std::make_shared<LongJob>();
  fake.call("shell", R"({"command":"sleep 9"})");
  fake.session.clock.advance(303);
  EXPECT_FALSE(passes.caller(token));
}

}  // namespace
