#include "Desktop/Picture.h"

#include <gtest/gtest.h>
#include <cstring>

using namespace Desktop;

namespace {

/// A pixel as 0xAARRGGBB.
uint32_t pixel(const Picture& picture, int x, int y) {
  uint32_t value;
  std::memcpy(&value, picture.pixels() + y * picture.stride() + x * 4, 4);
  return value;
}

Picture plain(int width, int height, uint32_t colour) {
  std::vector<uint32_t> pixels(size_t(width) * height, colour);
  return Picture::ofBGRA(reinterpret_cast<const uint8_t*>(pixels.data()), width, height, width * 4, true);
}

}  // namespace

TEST(Picture, KeepsItsPixelsInPNG) {
  Picture picture(5, 3);
  picture.fill({1, 1, 2, 1}, {10, 20, 30});
  picture.fill({4, 0, 1, 1}, {255, 0, 0, 128});
  std::optional<Picture> read = Picture::decoded(picture.png().value());
  ASSERT_TRUE(read);
  EXPECT_EQ(pixel(*read, 0, 0), 0u);
  EXPECT_EQ(pixel(*read, 2, 1), 0xFF0A141E);
  EXPECT_EQ(pixel(*read, 4, 0), 0x80800000);
}

TEST(Picture, IsOpaqueWhateverTheFourthByteHeld) {
  Picture picture = plain(2, 2, 0x00123456);
  EXPECT_EQ(pixel(picture, 1, 1), 0xFF123456);
  std::optional<Picture> read = Picture::decoded(picture.png().value());
  ASSERT_TRUE(read);
  EXPECT_EQ(pixel(*read, 1, 1), 0xFF123456);
}

TEST(Picture, WritesJPEGOfTheQualityAskedFor) {
  Picture picture(64, 64);
  for (int i = 0; i < 64; i++) picture.fill({i * 1.0, 0, 1, 64}, {uint8_t(i * 89), uint8_t(i * 53), uint8_t(i * 31)});
  std::string coarse = picture.jpeg(0.1).value(), fine = picture.jpeg(1).value();
  EXPECT_LT(coarse.size() * 2, fine.size());
  ASSERT_TRUE(Picture::decoded(fine));
  EXPECT_EQ(Picture::decoded(fine)->width(), 64);
}

TEST(Picture, RefusesWhatIsNoPicture) {
  EXPECT_FALSE(Picture::decoded(""));
  EXPECT_FALSE(Picture::decoded("\x89PNG\r\n\x1A\n and then nothing of the kind"));
  EXPECT_FALSE(Picture().png());
  EXPECT_FALSE(Picture().jpeg(0.5));
}

TEST(Picture, CoversEveryPixelThatABoxTouches) {
  Picture picture = plain(10, 10, 0xFFFFFF);
  picture.fill({2.5, 2.5, 2, 2}, {});
  picture.fill({8, -1e12, 1e12, 2e12}, {});
  picture.fill({-5, -5, 3, 3}, {});
  std::string seen;
  for (int y = 0; y < 6; y++) {
    for (int x = 0; x < 10; x++) seen += pixel(picture, x, y) == 0xFF000000 ? '#' : '.';
    seen += '\n';
  }
  EXPECT_EQ(seen,
            "........##\n"
            "........##\n"
            "..###...##\n"
            "..###...##\n"
            "..###...##\n"
            "........##\n");
}

TEST(Picture, ScalesAndDraws) {
  Picture picture = plain(8, 6, 0xFF0000);
  picture.draw(plain(4, 4, 0x0000FF), {6, 4});
  EXPECT_EQ(pixel(picture, 7, 5), 0xFF0000FF);
  EXPECT_EQ(pixel(picture, 5, 5), 0xFFFF0000);

  Picture half = plain(8, 6, 0x204060).scaled(4, 3);
  EXPECT_EQ(half.width(), 4);
  EXPECT_EQ(half.height(), 3);
  EXPECT_EQ(pixel(half, 2, 2), 0xFF204060);
  EXPECT_EQ(plain(8, 6, 0).scaled(0, 0).width(), 1);
}

TEST(Picture, CopiesStayAsTheyWere) {
  Picture first = plain(2, 2, 0xFFFFFF);
  Picture second = first;
  second.fill({0, 0, 2, 2}, {});
  EXPECT_EQ(pixel(first, 0, 0), 0xFFFFFFFF);
  EXPECT_EQ(pixel(second, 0, 0), 0xFF000000);
}
