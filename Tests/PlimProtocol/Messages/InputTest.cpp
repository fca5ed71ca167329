#include "PlimProtocol/Messages/Input.h"

#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimProtocol/Messages/Windows.h"

using namespace PlimProtocol;

namespace {

std::string bytes(std::string_view hex) { return Base::fromHex(hex).value(); }

template <class T>
void both(const T& value, std::string_view hex) {
  EXPECT_EQ(Base::hex(value.encoded()), hex);
  EXPECT_EQ(T::decode(bytes(hex)), value) << hex;
}

template <class T>
void reads(std::string_view hex, const std::optional<T>& value) {
  EXPECT_EQ(T::decode(bytes(hex)), value) << hex;
}

// 3f000000 is 0.5, 3f800000 is 1, c0400000 is -3, 7f800000 infinity, 7fc00000 not a number.

TEST(DeviceInput, IsTheseBytes) {
  both(KeyEvent{4, true}, "000401");
  both(PointerEvent{PointerEvent::Phase::firstDown, PointerEvent::Button::middle, 0.5, 1}, "03023f0000003f800000");
  both(ScrollEvent{0.5, 1, 0, -1, ScrollEvent::Phase::momentum}, "053f0000003f80000000000000bf800000");
  both(MacPointer{-3, 0.5, 0x01020304}, "c04000003f00000001020304");
  both(CursorShape{0.5, 1, 1, 1, "p"}, "3f0000003f8000003f8000003f80000070");
  both(Thumbnail{0x01020304, "j"}, "010203046a");
  both(AppIcon{"ab", "p"}, "0002616270");
}

TEST(DeviceInput, IsBroughtIntoItsRange) {
  reads<KeyEvent>("000401ff", KeyEvent{4, true});
  reads<PointerEvent>(
      "0000c0400000"
      "40400000",
      PointerEvent{.x = 0, .y = 1});
  reads<ScrollEvent>("093f0000003f000000c04000003f800000", ScrollEvent{0.5, 0.5, -1, 1, ScrollEvent::Phase::wheel});
  reads<AppIcon>("000070", AppIcon{"", "p"});
}

TEST(DeviceInput, RefusesWhatItIsNot) {
  for (const char* hex : {"0004", "000402"}) reads<KeyEvent>(hex, {});
  for (const char* hex : {"04003f0000003f000000", "00033f0000003f000000", "00003f0000007f800000",
                          "00007fc000003f000000", "00003f0000003f0000"}) {
    reads<PointerEvent>(hex, {});
  }
  reads<ScrollEvent>("003f0000003f0000007f80000000000000", {});
  reads<MacPointer>("7fc000003f00000001020304", {});
  reads<CursorShape>("3f0000003f8000003f8000003f800000", {});
  reads<CursorShape>("3f0000003f800000000000003f80000070", {});
  reads<Thumbnail>("01020304", {});
  for (const char* hex : {"0000", "0003616263", "0001ff70"}) reads<AppIcon>(hex, {});
}

}  // namespace
