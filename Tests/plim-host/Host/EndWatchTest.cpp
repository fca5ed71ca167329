#include "plim-host/Host/EndWatch.h"

#include <gtest/gtest.h>

#include "Base/Threads/Monitor.h"
#include "Fakes/HostProgram.h"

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

/// Its windows' library has threads of its own, which must not get the signal.
TEST(EndSignals, EndAHostWithWindowsInOrder) {
  HostProgram host(true);
  host.logged("devices on port ");
  EXPECT_EQ(host.ended(SIGTERM), (System::Exit{0, false})) << host.log();
  EXPECT_NE(host.log().find(" stopping"), std::string::npos);
}
