#include "PlimCore/Reach/PathTable.h"

#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;

namespace {

struct PathTableTest : testing::Test {
  using Probe = PathTable::Probe;
  using Use = PathTable::Use;
  using Effects = PathTable::Effects;

  /// Makes the path one that answers, after so many milliseconds.
  Effects answer(PathTable& table, const Endpoint& endpoint, double ms, double now, PathKind kind = PathKind::direct) {
    const Effects effects = table.add(endpoint, kind, now);
    return table.pong(std::get<Probe>(effects.at(0)).tx, endpoint, now + ms / 1000);
  }

  const Policy& policy = Policy::standard();
  const Endpoint a{"10.0.0.2", 1}, b{"9.0.0.1", 1}, relay{"9.0.0.1", 1, true};
};

TEST_F(PathTableTest, TrustsWhatAnswers) {
  PathTable table(policy);
  EXPECT_EQ(table.add(a, PathKind::direct, 0), (Effects{Probe{a, 1}}));
  EXPECT_TRUE(table.tick(0.9).empty());
  EXPECT_EQ(table.tick(1), (Effects{Probe{a, 2}}));
  EXPECT_TRUE(table.pong(2, {a.host, 2}, 1.02).empty()) << "another port is another path";
  EXPECT_TRUE(table.pong(2, {a.host, a.port, true}, 1.02).empty());
  EXPECT_EQ(table.pong(2, a, 1.02), (Effects{Use{a}}));
  EXPECT_TRUE(table.pong(2, a, 1.03).empty()) << "each answer counts once";
  EXPECT_EQ(table.nextWake(), 4);
  EXPECT_EQ(table.currentKind(), PathKind::direct);
}

TEST_F(PathTableTest, GivesUpWhatIsSilent) {
  PathTable table(policy);
  answer(table, a, 20, 0);
  Effects effects;
  int probes = 0;
  for (double now = 0; now < 30; now += 0.25) {
    for (const auto& each : table.tick(now)) {
      std::holds_alternative<Probe>(each) ? void(probes++) : effects.push_back(each);
    }
  }
  EXPECT_EQ(effects, (Effects{Use{}}));
  EXPECT_EQ(probes, policy.pathProbeTries);
  EXPECT_FALSE(table.holds(a));
  EXPECT_EQ(table.nextWake(), std::nullopt);
}

TEST_F(PathTableTest, LeavesAPathOnlyForAClearlyBetterOne) {
  PathTable table(policy);
  answer(table, a, 30, 0);
  EXPECT_TRUE(answer(table, b, 25, 0).empty());
  EXPECT_EQ(answer(table, {"11.0.0.1", 1}, 21, 0), (Effects{Use{Endpoint{"11.0.0.1", 1}}}));

  PathTable relayed(policy);
  answer(relayed, relay, 1, 0, PathKind::relay);
  EXPECT_EQ(answer(relayed, a, 200, 0), (Effects{Use{a}})) << "a direct path wins however slow it is";
}

TEST_F(PathTableTest, FollowsThePeer) {
  PathTable table(policy, true);
  answer(table, a, 1, 0);
  answer(table, b, 100, 0);
  EXPECT_EQ(table.heard(b, 0.2), (Effects{Use{b}}));
  EXPECT_TRUE(table.heard(b, 0.2).empty());
  EXPECT_EQ(table.restart(0.3), (Effects{Use{}}));
  EXPECT_TRUE(table.holds(a) && table.holds(b));
}

TEST_F(PathTableTest, ProbesInTheOrderOfTheTexts) {
  PathTable table(policy);
  table.add(b, PathKind::direct, 0);
  table.add(a, PathKind::direct, 0);
  EXPECT_EQ(table.tick(1), (Effects{Probe{a, 3}, Probe{b, 4}}));
}

}  // namespace
