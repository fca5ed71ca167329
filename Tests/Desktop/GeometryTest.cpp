#include "Desktop/Geometry.h"

#include <gtest/gtest.h>

using Desktop::Rectangle;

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
