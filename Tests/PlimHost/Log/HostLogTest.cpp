#include "PlimHost/Log/HostLog.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "Fakes/FakeClock.h"
#include "Fakes/PlainFilter.h"
#include "PlimCore/Records/AgentDeeds.h"
#include "PlimCore/Vault/VaultUses.h"
#include "PlimHost/Log/Log.h"

using namespace plim_host;
using PlimCore::Action;
using PlimCore::Actor;
using PlimCore::Admission;
using PlimCore::AgentDoor;
using testing::ElementsAre;
using testing::EndsWith;

TEST(HostLogTest, TellsOfAgentsAtWorkAndKeepsSecretsOutOfTheLog) {
  FakeClock clock;
  PlainFilter filter{std::map<std::string, std::string>{{"hunter2", "…"}}};
  PlimCore::AgentDeeds deeds(10, clock, filter, {}, {});
  PlimCore::VaultUses uses(10, clock);
  std::vector<std::string> told;
  HostLog log({filter, deeds, uses, [&](AgentSight sight) {
                 told.push_back(sight.acted.client + " " + sight.acted.action + (sight.waitingUntil ? " waits" : "") +
                                (sight.reading ? " reads" : ""));
               }});
  auto record = [&](Action action, Actor by, Admission outcome, std::optional<std::string> failure = {}) {
    log.record(action, by, std::nullopt, outcome, failure, 1.5);
  };
  const Actor local = Actor::agent(AgentDoor::local);
  const Admission allow{Admission::Allow()};

  testing::internal::CaptureStdout();
  record({Action::Shell{"login hunter2"}}, local, allow);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              EndsWith(" 1.50 agent(door: PlimCore.AgentDoor.local) shell \"login …\" allow\n"));

  testing::internal::CaptureStdout();
  logLine(std::string(4'000'000, 'x'));
  const std::string line = testing::internal::GetCapturedStdout();
  EXPECT_LT(line.size(), 30000u);
  EXPECT_THAT(line, EndsWith("x… (4000000 bytes)\n"));

  record({Action::Type{"a"}}, Actor::agent(AgentDoor::remote), {Admission::PausedForHuman{9}});
  record({Action::Type{"a"}}, Actor::agent(AgentDoor::remote, "ann"), allow);
  record({Action::Type{"a"}}, local, allow, "no window");
  record({Action::Type{"a"}}, local, {Admission::Denied{"no"}});
  record({Action::Type{"a"}}, Actor::human("phone"), allow);
  log.read("find", AgentDoor::local, std::nullopt);
  EXPECT_THAT(told, ElementsAre("mcp shell", "remote type waits", "ann type", " find reads"));
  EXPECT_EQ(deeds.all().size(), 6u) << "all of the agents', whatever came of them";

  record({Action::Type{"{{vault:bank}}"}}, local, {Admission::NotApproved()});
  ASSERT_EQ(uses.all().size(), 1u);
  EXPECT_EQ(uses.all()[0].outcome, PlimCore::VaultUse::Outcome::declined);
}

namespace {

/// Logs to a pipe that is full, and reads it afterwards.
[[noreturn]] void logWhereNobodyReads() {
  alarm(20);
  int ends[2];
  std::string text(1 << 16, 'x');
  if (pipe(ends) < 0 || fcntl(ends[1], F_SETPIPE_SZ, text.size()) < 0 || dup2(ends[1], STDOUT_FILENO) < 0) _exit(1);
  if (write(ends[1], text.data(), text.size()) != ssize_t(text.size())) _exit(1);
  logApart();
  logLine("one");
  logLine("two");
  std::string all;
  while (!all.ends_with(" two\n")) all.append(text.data(), size_t(read(ends[0], text.data(), text.size())));
  finishLog();
  _exit(all.find(" one\n") < all.size() ? 0 : 1);
}

}  // namespace

TEST(LogDeathTest, NobodyWaitsForADiskThatTakesNoLines) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(logWhereNobodyReads(), testing::ExitedWithCode(0), "");
}
