#include "PlimCore/Remote/HeldKeys.h"

#include <gtest/gtest.h>

#include "PlimCore/Remote/Viewport.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;

namespace {

const Policy touchPolicy;

TEST(HeldKeys, TellModifiersAndLetGoInOrder) {
  HeldKeys keys;
  constexpr HeldKeys::Modifiers shift{.shift = true};
  keys.key(225, true);
  keys.key(229, true);
  EXPECT_EQ(keys.key(225, false), (HeldKeys::Stroke{225, false, shift})) << "the right one is still held";
  keys.key(57, true);
  keys.key(4, true);
  EXPECT_EQ(keys.key(5, false), std::nullopt);
  EXPECT_EQ(keys.releaseAll(),
            (std::vector<HeldKeys::Stroke>{{4, false, shift}, {57, false, shift}, {229, false, {}}}));
  EXPECT_TRUE(keys.down().empty());

  ClickCount clicks(touchPolicy);
  EXPECT_EQ(clicks.current(), std::nullopt);
  for (auto [time, x, fresh, count] : {std::tuple(0.0, 0.0, false, 1),
                                       {0.3, 0.0, false, 2},
                                       {0.6, 3.9, false, 3},
                                       {1.1, 3.9, false, 1},
                                       {1.2, 7.9, false, 1},
                                       {1.3, 7.9, true, 1},
                                       {1.4, 7.9, false, 2}}) {
    EXPECT_EQ(clicks.down(x, 0, time, fresh), count) << time;
  }
}

TEST(Viewport, FitsZoomsAndFollowsThePointer) {
  const Viewport::Size pane{1000, 500}, video{1920, 1080};
  Viewport viewport(touchPolicy);
  EXPECT_NEAR(viewport.picture(pane, video).x, 55.6, 0.1);
  viewport.zoom(true);
  EXPECT_EQ(viewport.level(pane, video), 2);
  EXPECT_NEAR(viewport.picture(pane, video).width, 1777.8, 0.1);
  EXPECT_NEAR(viewport.level({400, 800}, video), 3.56, 0.01);
  const double before = viewport.picture(pane, video).x;
  viewport.pointer(0.5, 0.5, pane, video);
  EXPECT_EQ(viewport.picture(pane, video).x, before);
  viewport.pointer((20 - before) / viewport.picture(pane, video).width, 0.5, pane, video);
  EXPECT_NEAR(viewport.picture(pane, video).x, before + 130, 0.1) << "it stays away from the edge";
  for (auto [direction, level] : {std::pair(1, 2.5), {-1, 2.0}, {-1, 1.5}, {-1, 1.5}, {1, 2.0}}) {
    viewport.step(direction, pane, video);
    EXPECT_EQ(viewport.level(pane, video), level);
  }
}

}  // namespace
