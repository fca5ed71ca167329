#include <gtest/gtest.h>

#include <set>

#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/SharedWork.h"
#include "Base/Threads/Timer.h"
#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"

using namespace Base;

namespace {
const Bound<std::string> name;
}

TEST(Task, CarriesTheBoundValuesOfItsStarter) {
  EXPECT_EQ(name.get(), nullptr);
  std::string seen;
  Task task;
  {
    auto outer = name.with("outer");
    {
      auto inner = name.with("inner");
      EXPECT_EQ(*name.get(), "inner");
    }
    task = Task("test", [&] { seen = *name.get(); });
  }
  task.join();
  EXPECT_EQ(seen, "outer");
}

TEST(Tasks, AreStoppedAndWaitedFor) {
  std::atomic<int> ended = 0;
  {
    Tasks tasks("test");
    for (int i = 0; i < 20; i++) {
      EXPECT_TRUE(tasks.start([&] {
        EXPECT_FALSE(pause(monotonicClock(), 1e9));
        ended++;
      }));
    }
    tasks.end();
    EXPECT_EQ(ended, 20);
    EXPECT_FALSE(tasks.start([] {}));
  }
}

TEST(Tasks, WhatTheyThrowIsToldAndEndsNothing) {
  Mailbox<std::string> told;
  handleFailures([&](const std::string& problem) { told.put(problem); });
  auto fail = [] { throw std::runtime_error("broken"); };
  std::atomic<int> done = 0;
  {
    Worker worker("worker");
    worker.post(fail);
    worker.post([&] { done++; });
    Tasks tasks("tasks");
    tasks.start(fail);
    EXPECT_TRUE(eventually([&] { return tasks.running() == 0; }));
    Timer timer(monotonicClock());
    auto first = timer.after(0, fail), second = timer.after(0, [&] { done++; });
    EXPECT_TRUE(eventually([&] { return done == 2; }));
  }
  handleFailures({});
  std::set<std::string> all;
  while (auto each = told.takeNow()) all.insert(*each);
  EXPECT_EQ(all, (std::set<std::string>{"worker failed: broken", "tasks failed: broken", "timer failed: broken"}));
}

TEST(Monitor, WaitsOnAClockThatTheTestMoves) {
  FakeClock clock;
  Monitor monitor;
  bool ready = false;
  std::atomic<int> result = -1;
  Task waiter("test", [&] {
    Monitor::Hold hold(monitor);
    result = hold.wait(clock, 1005, [&] { return ready; });
  });
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() == 1005; }));
  clock.advance(4.9);
  EXPECT_EQ(result, -1);
  clock.advance(0.1);
  waiter.join();
  EXPECT_EQ(result, 0);

  Monitor::Hold hold(monitor);
  EXPECT_TRUE(hold.wait(clock, 0, [] { return true; })) << "what holds already needs no time";
}

TEST(Answer, IsSettledOnce) {
  Answer<int> answer;
  FakeClock clock;
  EXPECT_EQ(answer.wait(clock, clock.now()), std::nullopt);
  EXPECT_TRUE(answer.settle(1));
  EXPECT_FALSE(answer.settle(2));
  EXPECT_EQ(answer.wait(), 1);
}

TEST(Worker, KeepsTheOrderAndEndsAfterTheLast) {
  std::vector<int> done;
  {
    Worker worker("test");
    for (int i = 0; i < 1000; i++) worker.post([&, i] { done.push_back(i); });
  }
  ASSERT_EQ(done.size(), 1000u);
  EXPECT_TRUE(std::ranges::is_sorted(done));
}

TEST(SharedWork, ServesWhoAskMeanwhileAllAtOnce) {
  SharedWork<int> work;
  Answer<bool> begun, goesOn;
  std::vector<std::vector<int>> runs;
  Task first("first", [&] {
    work.run(1, [&](const std::vector<int>& served) {
      runs.push_back(served);
      if (begun.settle(true)) goesOn.wait();
    });
  });
  begun.wait();
  const auto none = [](const auto&) { ADD_FAILURE() << "somebody runs it"; };
  work.run(2, none);
  work.run(3, none);
  goesOn.settle(true);
  first.join();
  EXPECT_EQ(runs, (std::vector<std::vector<int>>{{1}, {2, 3}}));
  EXPECT_THROW(work.run(4, [](const auto&) { throw std::runtime_error("failed"); }), std::runtime_error);
  work.run(5, [&](const std::vector<int>& served) { runs.push_back(served); });
  EXPECT_EQ(runs.back(), std::vector<int>{5});
}

TEST(Timer, CallsInTheOrderOfTheMomentsAndNotAfterCancelling) {
  FakeClock clock;
  Timer timer(clock);
  Mailbox<int> calls;
  auto late = timer.after(20, [&] { calls.put(20); });
  auto early = timer.after(10, [&] { calls.put(10); });
  {
    auto cancelled = timer.after(5, [&] { calls.put(5); });
  }
  clock.advance(30);
  EXPECT_EQ(calls.take(), 10);
  EXPECT_EQ(calls.take(), 20);
  EXPECT_EQ(calls.takeNow(), std::nullopt);
}
