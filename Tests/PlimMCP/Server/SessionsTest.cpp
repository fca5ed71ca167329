#include "PlimMCP/Server/Sessions.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <limits>
#include <memory>
#include <vector>

using namespace PlimMCP;

namespace {

struct SessionsTest : testing::Test {
  Caller with(const std::string& session) const {
    Caller caller = Caller::tokenFile();
    caller.session = session;
    return caller;
  }
  std::string begin(const char* name = "client", const char* conversation = "c") {
    Caller caller = Caller::tokenFile();
    caller.conversation = conversation;
    return sessions.begin(caller, name);
  }
  std::string call(const std::string& session, const char* conversation = "c") {
    Caller caller = with(session);
    caller.conversation = conversation;
    return *Sessions::Calling(sessions, caller).agent();
  }

  Sessions sessions;
};

}  // namespace

TEST_F(SessionsTest, OneForEachCallAreOneAgent) {
  const std::string agent = call(begin());
  for (int i = 0; i < 3; i++) EXPECT_EQ(call(begin()), agent);
  begin();  // only lists the tools
  const std::string last = begin();
  EXPECT_EQ(call(last), agent);
  EXPECT_EQ(sessions.nameOf(with(last)), "client");

  EXPECT_NE(call(begin("another")), agent);
  EXPECT_NE(call(begin("client", "d"), "d"), agent);
}

TEST_F(SessionsTest, OneThatEndedGoesOnInTheNext) {
  const std::string session = begin(), agent = call(session);
  call(session);
  EXPECT_NE(call(begin()), agent) << "the first may only be thinking";
  call(session);
  sessions.end(with(session));
  EXPECT_EQ(call(begin()), agent);
}

TEST_F(SessionsTest, OneWhoseProcessEndedGoesOnInTheNext) {
  for (const pid_t process : {getpid(), std::numeric_limits<pid_t>::max()}) {
    Caller first = with(begin("client", ""));
    first.process = process;
    const std::string agent = *Sessions::Calling(sessions, first).agent();
    Sessions::Calling(sessions, first).agent();
    EXPECT_EQ(call(begin("client", ""), "") == agent, process != getpid());
  }
}

TEST_F(SessionsTest, OneThatCallsAgainIsAnAgentOfItsOwn) {
  const std::string first = begin(), agent = call(first), second = begin();
  EXPECT_EQ(call(second), agent);
  const std::string own = call(first);
  EXPECT_NE(own, agent);
  EXPECT_EQ(call(first), own);
  EXPECT_EQ(call(second), agent);

  // One that began while the first had made a single call, and calls only after the next.
  const std::string third = begin("x"), its = call(third), fourth = begin("x");
  EXPECT_EQ(call(third), its);
  EXPECT_NE(call(fourth), its);
  EXPECT_EQ(call(third), its);
}

TEST_F(SessionsTest, NobodyGoesOnAsAnAgentWhoseCallIsUnderWay) {
  const std::string session = begin();
  Caller caller = with(session);
  caller.conversation = "c";
  auto calling = std::make_unique<Sessions::Calling>(sessions, caller);
  const std::string agent = *calling->agent(), beside = begin();
  EXPECT_NE(call(beside), agent);
  calling.reset();
}

TEST_F(SessionsTest, OutliveTheHost) {
  const std::string first = begin(), agent = call(first), second = begin();
  call(second);
  Sessions later;
  EXPECT_EQ(Sessions::Calling(later, with(second)).agent(), agent);
  EXPECT_EQ(later.nameOf(with(second)), "client");
}

TEST_F(SessionsTest, GoOnWhereManyOthersWereForgotten) {
  const std::string first = begin(), second = begin(), agent = call(first), other = call(second);
  EXPECT_NE(agent, other);
  const Sessions::Calling underWay(sessions, with(second));
  for (int i = 0; i < 25'000; i++) call(begin("client", std::to_string(i).c_str()), std::to_string(i).c_str());
  EXPECT_EQ(call(first), agent);
  EXPECT_EQ(call(second), other);
}

TEST_F(SessionsTest, WithoutThemEachProcessIsAnAgentUntilItEnds) {
  const auto agentOf = [&](pid_t process, const char* name = "client") {
    Caller caller = Caller::tokenFile();
    caller.client = name;
    caller.process = process;
    caller.settle(Sessions::Calling(sessions, caller).agent());
    return caller.identity;
  };
  const pid_t ended = std::numeric_limits<pid_t>::max(), lives = getpid(), livesToo = getppid();
  const std::string agent = agentOf(ended);
  EXPECT_EQ(agentOf(lives), agent) << "the next one goes on";
  const std::string beside = agentOf(livesToo);
  EXPECT_NE(beside, agent);
  EXPECT_EQ(agentOf(lives), agent);
  EXPECT_EQ(agentOf(livesToo), beside);
  EXPECT_EQ(agentOf(0), agent) << "nobody can tell";
  EXPECT_NE(agentOf(lives, "another"), agent);
}
