#include "plim-host/Host/EndWatch.h"

#include <gtest/gtest.h>

#include "Base/Threads/Monitor.h"

TEST(EndWatch, EndsAProcessThatHangs) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(
      {
        plim_host::EndWatch watch(0.1);
        watch.begin();
        watch.begin();
        Base::pause(Base::monotonicClock(), 60);
      },
      testing::ExitedWithCode(2), "something hangs");
}
