#include "PlimCore/Session/Lanes.h"

#include <gtest/gtest.h>

#include <atomic>
#include <latch>
#include <random>
#include <thread>

#include "Base/Threads/Task.h"
#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"

using namespace PlimCore;

namespace {

/// Each reading is later than the one before, so that the moments of arrival tell the order of a lane.
class TickingClock : public Base::Clock {
 public:
  double now() const override { return static_cast<double>(++ticks_); }
  std::chrono::steady_clock::time_point lookAgain(double) const override {
    return std::chrono::steady_clock::now() + std::chrono::milliseconds(1);
  }

 private:
  mutable std::atomic<int64_t> ticks_ = 0;
};

TEST(Lanes, KeepTheOrderOfArrivalWhenManyComeAtOnce) {
  TickingClock clock;
  Lanes lanes(clock);
  std::vector<std::vector<double>> arrivals(4);  // by lane, in the order of the turns; each lane guards its own
  std::atomic<int> gaveUp = 0;
  std::latch start(12);
  {
    std::vector<std::jthread> agents;
    for (unsigned seed = 0; seed < 12; seed++) {
      agents.emplace_back([&, seed] {
        std::mt19937 random(seed);
        start.arrive_and_wait();
        for (int i = 0; i < 300; i++) {
          size_t number = random() % arrivals.size();
          Lanes::Lane lane;
          if (number > 0) lane = AgentLane::tab(std::to_string(number));
          std::optional<double> longest;
          if (number > 0 && random() % 4 == 0) longest = random() % 20;
          try {
            Lanes::Turn turn(lanes, lane, ActionName::click, longest);
            arrivals[number].push_back(turn.began() - turn.waited());
            if (random() % 8 == 0) std::this_thread::yield();
          } catch (const LaneBusy&) {
            gaveUp++;
          }
        }
      });
    }
  }
  size_t turns = 0;
  for (const std::vector<double>& lane : arrivals) {
    EXPECT_TRUE(std::ranges::is_sorted(lane));
    turns += lane.size();
  }
  EXPECT_EQ(turns + gaveUp, 12 * 300);
}

TEST(Lanes, ACallGivesUpAndThoseBehindItStillWaitForTheFirst) {
  FakeClock clock(1000);
  Lanes lanes(clock);
  auto first = std::make_unique<Lanes::Turn>(lanes, AgentLane::screen(), ActionName::click, 40);
  Lanes::Turn elsewhere(lanes, AgentLane::own("b"), ActionName::shell, 0);  // an idle lane is there at once
  clock.advance(2.5);
  std::string text;
  std::jthread second([&] {
    try {
      Lanes::Turn turn(lanes, AgentLane::screen(), ActionName::type, 40);
    } catch (const LaneBusy& busy) {
      text = busy.what();
    }
  });
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() == 1042.5; }));
  std::atomic<bool> came = false;
  std::jthread third([&] {
    Lanes::Turn turn(lanes, AgentLane::screen(), ActionName::menu, 1000);
    came = true;
  });
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() == 2002.5; }));
  clock.advance(40.25);
  second.join();
  EXPECT_EQ(
      text,
      "this call waited 40 s for the screen: an earlier click there has run 43 s and is still running. Nothing was "
      "sent. Retry when it ends; work elsewhere goes on meanwhile (reads, another tab, the shell)");
  EXPECT_FALSE(came);
  first.reset();
  EXPECT_TRUE(eventually([&] { return came.load(); }));
}

TEST(Lanes, AStoppedCallWaitsNoMore) {
  FakeClock clock;
  Lanes lanes(clock);
  Lanes::Turn first(lanes, std::nullopt, ActionName::click, std::nullopt);
  std::atomic<bool> busy = false;
  Base::Task second("second", [&] {
    try {
      Lanes::Turn turn(lanes, std::nullopt, ActionName::click, std::nullopt);
    } catch (const LaneBusy&) {
      busy = true;
    }
  });
  second.stop();
  second.join();
  EXPECT_TRUE(busy);
}

}  // namespace
