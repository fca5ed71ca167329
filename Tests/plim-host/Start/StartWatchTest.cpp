#include "plim-host/Start/StartWatch.h"

#include <gtest/gtest.h>

#include <thread>

#include "PlimCore/Settings/Policy.h"

TEST(StartWatchTest, EndsAHostThatOpensNoDoor) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a fork beside other threads can hang
  PlimCore::Policy policy;
  policy.hostStartSeconds = 0.2;
  auto start = [&](bool ready) {
    plim_host::StartWatch watch(policy);
    if (ready) watch.ready();
    std::this_thread::sleep_for(std::chrono::seconds(ready ? 1 : 60));
    std::_Exit(0);
  };
  EXPECT_EXIT(start(false), testing::ExitedWithCode(2), " exit: the start opened no door in 0 s; ending");
  EXPECT_EXIT(start(true), testing::ExitedWithCode(0), "");
}
