#include "plim-host/OwnWindows/ExitWatch.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

namespace {

/// What other threads may still use.
struct Shared {
  ~Shared() { std::fputs("taken down, ", stderr); }
};

}  // namespace

TEST(ExitWatch, EndsWellWhenALibraryEndsTheProcess) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  auto run = [](bool isOver) {
    auto watch = std::make_unique<plim_host::ExitWatch>([] { std::fputs("in order", stderr); });
    if (isOver) {
      watch.reset();
    } else {
      static const Shared shared;
    }
    std::exit(1);
  };
  EXPECT_EXIT(run(false), testing::ExitedWithCode(0), "^in order$");
  EXPECT_EXIT(run(true), testing::ExitedWithCode(1), "^$");
}
