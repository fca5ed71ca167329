#include "Desktop/Geometry.h"

#include <gtest/gtest.h>

#include "Desktop/Windows/Windows.h"

using Desktop::Rectangle;

TEST(Window, ShowsWhereNoneLiesBeforeIt) {
  const std::vector<Desktop::Window> all = {{.number = 1, .frame = {0, 0, 60, 100}},
                                            {.number = 2, .frame = {40, 0, 60, 100}, .alpha = 0.5},
                                            {.number = 3, .frame = {10, 10, 40, 40}},
                                            {.number = 4, .frame = {50, 50, 100, 100}},
                                            {.number = 5, .frame = {70, 60, 10, 10}}};
  auto numbers = [&](const Rectangle& area) {
    std::vector<uint32_t> numbers;
    for (const Desktop::Window& each : showingIn(area, all)) numbers.push_back(each.number);
    return numbers;
  };
  EXPECT_EQ(numbers({0, 0, 200, 200}), (std::vector<uint32_t>{1, 2, 4}));
  EXPECT_EQ(numbers({5, 5, 50, 50}), (std::vector<uint32_t>{1}));
}

TEST(Rectangle, HoldsItsLeftAndUpperEdgesOnly) {
  Rectangle area{10, 20, 30, 40};
  EXPECT_TRUE(area.contains({10, 20}));
  EXPECT_FALSE(area.contains({40, 20}));
  EXPECT_FALSE(area.contains({10, 60}));
}

TEST(Rectangle, MeetsWhatSharesAnAreaWithIt) {
  Rectangle area{10, 20, 30, 40};
  EXPECT_TRUE(area.meets({39, 59, 5, 5}));
  EXPECT_FALSE(area.meets({40, 20, 5, 5})) << "a common edge is no area";
  EXPECT_FALSE(area.meets({15, 25, 0, 5}));
}
