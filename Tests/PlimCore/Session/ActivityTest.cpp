#include "PlimCore/Session/Activity.h"

#include <gtest/gtest.h>

#include "Fakes/FakeClock.h"

using namespace PlimCore;

TEST(Activity, TellsWhoDidWhatLastAndWhere) {
  FakeClock clock(100);
  Activity activity(clock);
  EXPECT_EQ(activity.last({Deed::writes, Deed::works}), Activity::never);
  activity.note(Deed::works, "editor");
  clock.set(110);
  activity.note(Deed::works, "browser");
  activity.note(Deed::uses, 7u, 105);
  EXPECT_EQ(activity.last({Deed::works}), 110);
  EXPECT_EQ(activity.last({Deed::works}, "editor"), 100);
  EXPECT_EQ(activity.last({Deed::uses}, 7u), 105);
  EXPECT_EQ(activity.last({Deed::uses}, 8u), Activity::never);
}

TEST(Activity, WhatGoesOnIsDoneNow) {
  FakeClock clock(100);
  std::shared_ptr<const void> first, second;
  {
    Activity activity(clock);
    first = activity.begin(Deed::runs);
    clock.set(110);
    second = activity.begin(Deed::runs);
    clock.set(120);
    first.reset();
    EXPECT_EQ(activity.last({Deed::runs}), 120);
    EXPECT_EQ(activity.begun({Deed::runs}), 110);
    clock.set(130);
    EXPECT_EQ(activity.last({Deed::runs}), 130) << "the other one goes on";
    second.reset();
    clock.set(140);
    EXPECT_EQ(activity.last({Deed::runs}), 130);
    second = activity.begin(Deed::runs);
  }
  second.reset();  // also when nobody keeps the book any more
}

TEST(Activity, ForgetsTheOldestFirst) {
  FakeClock clock(100);
  Activity activity(clock);
  const auto goesOn = activity.begin(Deed::runs, 1u);
  activity.note(Deed::writes, {}, 1);
  for (uint32_t window = 2; window < 1000; window++) activity.note(Deed::uses, window, window);
  EXPECT_EQ(activity.last({Deed::uses}, 2u), Activity::never);
  EXPECT_EQ(activity.last({Deed::uses}, 999u), 999);
  EXPECT_EQ(activity.last({Deed::runs}, 1u), 100);
  EXPECT_EQ(activity.last({Deed::writes}), 1) << "another kind needs no room";
}
