#include <gtest/gtest.h>

#include "PlimCore/Admission/ScreenHold.h"
#include "PlimCore/Admission/ScreenWait.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"

using namespace PlimCore;
using Kind = ScreenWait::Kind;

namespace {

const Action clickPoint{Action::Click{{Target::Point{1, 1}}, MouseButton::left, 1}};
const Action clickElement{Action::Click{{Target::Element{"s1.e1"}}, MouseButton::left, 1}};

TEST(ScreenHold, LapsesWhenIdleOrOld) {
  Policy policy;
  ScreenHold screen;
  auto take = [&](const char* holder, double at) {
    return screen.take(holder, std::string("agent ") + holder, at, policy);
  };
  EXPECT_EQ(take("a", 0), std::nullopt);
  EXPECT_EQ(take("b", 10), (ScreenHold::Busy{"agent a", 20}));
  EXPECT_EQ(take("a", 25), std::nullopt);
  EXPECT_EQ(take("b", 40), (ScreenHold::Busy{"agent a", 15}));
  for (double at = 45; at < 300; at += 20) EXPECT_EQ(take("a", at), std::nullopt);
  EXPECT_EQ(take("b", 299), (ScreenHold::Busy{"agent a", 1}));
  EXPECT_EQ(take("b", 301), std::nullopt);
  EXPECT_EQ(take("a", 302), (ScreenHold::Busy{"agent b", 29}));
}

TEST(ScreenWait, TriesAgainWhatStillMeansTheSame) {
  Policy policy;
  auto paused = [&](double until, const Action& action) {
    return ScreenWait::of(Admission{Admission::PausedForHuman{until}}, action, 100, policy);
  };
  EXPECT_EQ(ScreenWait::of(Admission{Admission::ScreenBusy{"a", 9}}, clickPoint, 100, policy),
            (ScreenWait{Kind::otherAgent, 0.25}));
  EXPECT_EQ(paused(100.1, clickElement), (ScreenWait{Kind::person, 0.25}));
  EXPECT_EQ(paused(101.5, clickElement), (ScreenWait{Kind::person, 1.5}));
  EXPECT_EQ(paused(101.5, clickPoint), std::nullopt);
  EXPECT_EQ(paused(101.5, {Action::Shell{"open x"}}), std::nullopt);
  EXPECT_EQ(ScreenWait::of(Admission{Admission::NotApproved()}, clickElement, 100, policy), std::nullopt);
  EXPECT_EQ(ScreenWait::of(PersonActive("no"), clickElement, policy), (ScreenWait{Kind::person, 2}));
  EXPECT_EQ(ScreenWait::of(HandsOff("a"), clickElement, policy), std::nullopt);
}

TEST(ScreenWait, StaysWithinTheBudgetOfTheCall) {
  Policy policy;
  ScreenWait::Budget budget(policy);
  for (int i = 0; i < 3; i++) EXPECT_TRUE(budget.take({Kind::person, 2}, 50));
  EXPECT_FALSE(budget.take({Kind::person, 2}, 50));
  EXPECT_FALSE(budget.take({Kind::otherAgent, 2}, 1.5));
  EXPECT_FALSE(budget.take({Kind::otherAgent, 0}, 50));
  EXPECT_TRUE(budget.take({Kind::otherAgent, 20}, 50));
}

}  // namespace
