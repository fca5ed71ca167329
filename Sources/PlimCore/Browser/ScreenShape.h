#pragma once

#include <cstdint>

namespace PlimCore {

/// The main screen, and what panels take of its edges, in points. The agent browser's window is laid out by it.
struct ScreenShape {
  int64_t width = 0;
  int64_t height = 0;
  int64_t top = 0;
  int64_t left = 0;
  int64_t bottom = 0;
  int64_t right = 0;
  bool operator==(const ScreenShape&) const = default;
};

}  // namespace PlimCore
