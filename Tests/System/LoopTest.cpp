#include "System/Loop.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace {

/// One that is asked while it is awake must rest all the same once all is done: else it takes a whole processor.
TEST(Loop, RestsOnceAllIsDone) {
  constexpr int rounds = 300, few = 10;
  System::Waker always;
  always.wake();
  std::atomic<int> waits = 0;
  System::Loop loop("test");
  loop.post([&] { loop.beforeWaits([&] { waits++; }); });
  for (int round = 0; round < rounds; round++) {
    std::atomic<bool> isAwake = false, isAsked = false;
    loop.post([&] {
      loop.watch(always.descriptor(), [&] {
        isAwake = true;
        if (!isAsked) return;
        isAwake = false;
        loop.forget(always.descriptor());
      });
    });
    while (!isAwake) std::this_thread::yield();
    loop.post([&] { isAsked = true; });
    while (!isAsked || isAwake) std::this_thread::yield();
    const int before = waits;
    std::this_thread::sleep_for(std::chrono::microseconds(200));
    ASSERT_LE(waits - before, few) << round;
  }
}

}  // namespace
