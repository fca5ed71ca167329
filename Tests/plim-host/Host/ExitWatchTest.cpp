#include "plim-host/Host/ExitWatch.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

TEST(ExitWatch, EndsWellWhenALibraryEndsTheProcess) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  auto run = [](bool isOver) {
    auto watch = std::make_unique<plim_host::ExitWatch>([] { std::fputs("in order", stderr); });
    if (isOver) watch.reset();
    std::exit(1);
  };
  EXPECT_EXIT(run(false), testing::ExitedWithCode(0), "in order");
  EXPECT_EXIT(run(true), testing::ExitedWithCode(1), "^$");
}
