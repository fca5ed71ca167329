#include "PlimCore/Session/CallOrder.h"

#include <gtest/gtest.h>

#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "PlimCore/Session/Lanes.h"

using namespace PlimCore;

namespace {

struct CallOrderTest : testing::Test {
  FakeClock clock;
  CallOrder order{clock};
  Lanes lanes{clock};
  std::vector<std::optional<double>> acted;  // in the one lane, which guards it

  /// A call that acts as soon as it may.
  Base::Task call(std::optional<double> number, std::unique_ptr<CallOrder::Place> place) {
    return Base::Task("call", [this, number, place = std::shared_ptr(std::move(place))] {
      const auto current = CallOrder::Place::current.with(place.get());
      CallOrder::Place::follow();
      const Lanes::Turn turn(lanes, AgentLane::screen(), ActionName::type, std::nullopt);
      acted.push_back(number);
    });
  }
  std::unique_ptr<CallOrder::Place> come(std::optional<double> number, bool acts = true, std::string agent = "ann") {
    const auto counted = CallOrder::number.with(number);
    return std::make_unique<CallOrder::Place>(order, std::move(agent), acts);
  }
};

}  // namespace

TEST_F(CallOrderTest, FollowsTheCountOfTheClient) {
  come(0, false);
  std::vector<std::unique_ptr<CallOrder::Place>> places;
  const std::vector<std::optional<double>> came = {4, 2, std::nullopt, 3, 1};
  for (const auto& each : came) places.push_back(come(each));
  std::vector<Base::Task> calls;
  for (size_t i = 0; i < came.size(); i++) calls.push_back(call(came[i], std::move(places[i])));
  for (Base::Task& each : calls) each.join();
  EXPECT_EQ(acted, (std::vector<std::optional<double>>{1, 2, 3, 4, std::nullopt}));
}

TEST_F(CallOrderTest, WaitsAMomentForOneThatIsOnItsWay) {
  come(0, false);
  Base::Task third = call(3, come(3));
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() > 0; }));
  come(2, false);  // it only reads
  Base::Task first = call(1, come(1));
  first.join();
  third.join();
  EXPECT_EQ(acted, (std::vector<std::optional<double>>{1, 3}));

  Base::Task later = call(6, come(6));
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() > clock.now(); }));
  clock.set(clock.waitsUntil());  // the others were no calls
  later.join();
  call(7, come(7)).join();
  call(5000, come(5000)).join();  // nor are these counted
  EXPECT_EQ(acted.size(), 5U);
}

TEST_F(CallOrderTest, WaitsForNoneThatIsSlowOrAnotherAgents) {
  come(0, false);
  const auto others = come(1, true, "bob");
  const auto slow = come(1);
  Base::Task next = call(2, come(2));
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() > 0; }));
  EXPECT_TRUE(acted.empty());
  clock.set(clock.waitsUntil());
  next.join();
  EXPECT_EQ(acted.size(), 1U);
}

TEST_F(CallOrderTest, WaitsNoMoreForAClientThatCountsOtherCallsToo) {
  come(0, false);
  for (const double number : {2, 4, 6}) {
    Base::Task each = call(number, come(number));
    ASSERT_TRUE(eventually([&] { return clock.waitsUntil() > clock.now(); }));
    clock.set(clock.waitsUntil());
    each.join();
  }
  call(8, come(8)).join();
  EXPECT_EQ(acted.size(), 4U);
}

TEST_F(CallOrderTest, CountsAnewAfterALongRest) {
  come(500, false);
  clock.set(clock.now() + 700);
  come(0, false);
  Base::Task second = call(2, come(2));
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() > clock.now(); }));
  call(1, come(1)).join();
  second.join();
  EXPECT_EQ(acted, (std::vector<std::optional<double>>{1, 2}));
}
