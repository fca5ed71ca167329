#pragma once

#include <cstdint>
#include <string>

/// The colours and sizes of the system's look, for its windows and the pages it serves.
namespace PlimCore::Look {

/// 0xRRGGBB.
namespace Color {

constexpr uint32_t background = 0x0B0C0E;
constexpr uint32_t surface = 0x15171B;
constexpr uint32_t raised = 0x1E2126;
constexpr uint32_t line = 0x2A2E35;
constexpr uint32_t strongLine = 0x3A3F47;
constexpr uint32_t pad = 0x121418;
constexpr uint32_t padLine = 0x23262B;
constexpr uint32_t text = 0xF2F3F5;
constexpr uint32_t secondary = 0xA4AAB4;
constexpr uint32_t tertiary = 0x8A919C;
constexpr uint32_t mint = 0x6EF0C2;
constexpr uint32_t onMint = 0x06231A;  // text on it
constexpr uint32_t amber = 0xFFB547;
constexpr uint32_t onAmber = 0x2A1A00;

/// As style sheets write it: "#06231A".
std::string hex(uint32_t color);

}  // namespace Color

/// Of text, in points.
namespace Size {

constexpr double title = 28;
constexpr double heading = 20;
constexpr double body = 17;
constexpr double secondary = 15;
constexpr double caption = 13;
constexpr double compare = 56;

}  // namespace Size

/// Of corners, in points.
namespace Radius {

constexpr double small = 10;
constexpr double button = 12;
constexpr double card = 16;
constexpr double sheet = 24;

}  // namespace Radius

/// Heights, in points.
namespace Button {

constexpr double tall = 50;
constexpr double short_ = 44;

}  // namespace Button

}  // namespace PlimCore::Look
