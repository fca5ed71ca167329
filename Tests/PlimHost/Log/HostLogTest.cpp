#include "PlimHost/Log/HostLog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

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
