#include "Desktop/Encoder/Encoder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include "Desktop/Encoder/Planes.h"

using namespace Desktop;
using testing::ElementsAre;

namespace {

std::unique_ptr<Planes> drawn(int width, int height, int step) {
  std::vector<uint32_t> pixels(size_t(width) * height, 0xFFFFFF);
  for (int y = 0; y < height; y++) {
    for (int x = 0; x < width; x++) {
      if ((x / 8 + (y + step) / 8) % 3 == 0) pixels[size_t(y) * width + x] = 0x2040A0 + step;
    }
  }
  return PlaneMaker().make(reinterpret_cast<const uint8_t*>(pixels.data()), width, height, width * 4, width, height);
}

int typeOf(std::string_view unit) { return uint8_t(unit[0]) >> 1 & 0x3F; }

/// The types of the units; -1 where a length does not fit.
std::vector<int> typesIn(std::string_view units) {
  std::vector<int> types;
  while (!units.empty()) {
    size_t length = 0;
    for (size_t i = 0; i < 4 && i < units.size(); i++) length = length << 8 | uint8_t(units[i]);
    if (units.size() < 4 + length || length < 2) return {-1};
    types.push_back(typeOf(units.substr(4)));
    units.remove_prefix(4 + length);
  }
  return types;
}

constexpr int idrWithoutLeading = 20, trailing = 1;

}  // namespace

TEST(Planes, HoldVideoRangeColours) {
  PlaneMaker maker;
  struct Case {
    uint32_t colour;
    int y, u, v;
  };
  for (const Case& each : {Case{0xFFFFFF, 235, 128, 128}, Case{0x000000, 16, 128, 128}, Case{0xFF0000, 63, 102, 240},
                           Case{0x00FF00, 173, 42, 26}, Case{0x0000FF, 32, 240, 118}}) {
    std::vector<uint32_t> pixels(64 * 32, each.colour);
    auto planes = maker.make(reinterpret_cast<const uint8_t*>(pixels.data()), 64, 32, 256, 32, 16);
    EXPECT_EQ(planes->width, 32);
    EXPECT_NEAR(planes->y()[5 * 32 + 5], each.y, 2);
    EXPECT_NEAR(planes->u()[3 * 16 + 3], each.u, 2);
    EXPECT_NEAR(planes->v()[3 * 16 + 3], each.v, 2);
  }
}

TEST(Encoder, GivesEachPictureAtOnceAndKeyPicturesWhenAsked) {
  auto encoder = makeEncoder({.width = 640, .height = 402, .fps = 60, .kbps = 4000});
  for (int step = 0; step < 12; step++) {
    const bool asked = step == 7;
    if (step == 10) encoder->setBitrate(1000);
    EncodedPicture picture = encoder->encode(*drawn(640, 402, step), asked);
    const bool key = step == 0 || asked || step == 10;
    EXPECT_EQ(picture.key, key) << step;
    EXPECT_THAT(typesIn(picture.units), ElementsAre(key ? idrWithoutLeading : trailing)) << step;
    std::vector<int> sets;
    for (const std::string& each : picture.parameterSets) sets.push_back(typeOf(each));
    if (key) {
      EXPECT_THAT(sets, ElementsAre(32, 33, 34));
    } else {
      EXPECT_THAT(sets, ElementsAre());
    }
  }
}

TEST(Encoder, KeepsToTheBitRate) {
  auto size = [](int kbps) {
    auto encoder = makeEncoder({.width = 640, .height = 400, .fps = 30, .kbps = kbps});
    size_t bytes = 0;
    for (int step = 0; step < 60; step++) bytes += encoder->encode(*drawn(640, 400, step * 5), false).units.size();
    return bytes;
  };
  EXPECT_LT(size(300) * 2, size(5000));
}

TEST(Encoder, TakesSmallPicturesAndRefusesWrongOnes) {
  EXPECT_TRUE(makeEncoder({.width = 24, .height = 16})->encode(*drawn(24, 16, 0), false).key);
  EXPECT_THROW(makeEncoder({.width = 0, .height = 0}), std::runtime_error);
  auto encoder = makeEncoder({.width = 64, .height = 64});
  EXPECT_THROW(encoder->encode(*drawn(64, 32, 0), false), std::runtime_error);
}

/// One is opened for each window that a phone looks at, and whenever its line gets better or worse.
TEST(Encoder, LeavesNothingBehind) {
  const std::unique_ptr<Planes> picture = drawn(640, 400, 0);
  auto use = [&] {
    auto encoder = makeEncoder({.width = 640, .height = 400});
    for (int i = 0; i < 2; i++) encoder->encode(*picture, false);
  };
  auto held = [] {
    const struct mallinfo2 now = mallinfo2();
    return now.uordblks + now.hblkhd;
  };
  constexpr int count = 5, most = 10 << 10;
  use();
  const size_t before = held();
  for (int i = 0; i < count; i++) use();
  EXPECT_LT(held(), before + count * most);
}

/// The library would wait for ever for a thread that it did not get, and the host with it.
TEST(Encoder, FailsWhereThereAreTooFewThreads) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  auto open = [] {
    const rlimit one{1, 1};
    if (setrlimit(RLIMIT_NPROC, &one) < 0 || (getuid() == 0 && setuid(65534) < 0)) std::_Exit(3);
    alarm(10);
    try {
      makeEncoder({.width = 640, .height = 400, .fps = 60, .kbps = 4000});
    } catch (const std::runtime_error& error) {
      std::fputs(error.what(), stderr);
      std::_Exit(0);
    }
    std::_Exit(1);
  };
  EXPECT_EXIT(open(), testing::ExitedWithCode(0), "too few threads");
}
