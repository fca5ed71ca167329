#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Outline/ShotVeil.h"

namespace PlimCore {
namespace {

using ShotVeil::Rect;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(ShotVeil, CoversWhatShowsOfAFrame) {
  const ShotVeil::Shot shot{100, 50, 0.5, 400, 200};
  EXPECT_THAT(ShotVeil::pixels({{110.2, 60, 10, 5}, {90, 40, 12, 12}, {400, 60, 10, 10}}, shot, 2),
              ElementsAre(Rect{16, 16, 29, 18}, Rect{0, 0, 8, 8}));
  EXPECT_THAT(ShotVeil::pixels({{110, 60, 10, 5}}, {.pointsPerPixel = 0, .width = 9, .height = 9}, 2), IsEmpty());
}

TEST(ShotVeil, TurnsReadTextOver) {
  // A line of 20 pixels, 10 from the top of a picture of 100, grows by 2 on each side.
  EXPECT_EQ(ShotVeil::read({0.1, 0.7, 0.5, 0.2}, 200, 100, 0.1), (Rect{18, 8, 104, 24}));
  EXPECT_EQ(ShotVeil::read({1.1, 0.7, 0.5, 0.2}, 200, 100, 0.1), std::nullopt);
}

TEST(ShotVeil, CoversTheWholeFieldWhenInDoubt) {
  const Rect field{0, 0, 100, 20}, part{10, 0, 20, 20};
  auto known = [&](Base::Range) { return std::optional(part); };
  auto unknown = [&](Base::Range range) { return range.from == 0 ? std::optional(part) : std::nullopt; };
  EXPECT_THAT(ShotVeil::valueBoxes({}, "a\nb", field, known), IsEmpty());
  EXPECT_THAT(ShotVeil::valueBoxes({{0, 1}, {2, 3}}, "abc", field, known), ElementsAre(part, part));
  EXPECT_THAT(ShotVeil::valueBoxes({{0, 1}, {2, 3}}, "abc", field, unknown), ElementsAre(field));
  EXPECT_THAT(ShotVeil::valueBoxes({{0, 1}}, "a\nb", field, known), ElementsAre(field));
}

TEST(ShotVeil, CountsASecretOnce) {
  EXPECT_EQ(ShotVeil::distinct({{0, 0, 10, 10}, {2, 2, 4, 4}, {5, 0, 10, 10}, {20, 0, 10, 10}}), 2u);
  EXPECT_EQ(ShotVeil::note(1), "1 secret covered in black; observe or find gives each as {{secret:ID}} to pass on");
}

}  // namespace
}  // namespace PlimCore
