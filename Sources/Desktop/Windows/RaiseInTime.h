#pragma once

#include "Desktop/Windows/Windows.h"

namespace Desktop {

/// Brings a window to the front now or not at all. A busy window manager would still do it, however late, and perhaps
/// while the person drags something there.
inline Code raiseInTime(Windows& windows, uint32_t number) {
  const std::optional<Window> before = windows.active();
  const Code code = windows.raise(number);
  if (code == Code::noAnswer && before) windows.raise(before->number);
  return code;
}

}  // namespace Desktop
