#pragma once

#include <chrono>

#include "Desktop/Windows/Windows.h"

/// What the window manager does to a window for us. Each act waits until the window's state is as asked for.
namespace Desktop {

/// A manager that is busy, such as with a new keyboard map, comes to a request some tenths of a second later.
inline constexpr std::chrono::milliseconds managersPatience{1000};

Code raiseWindow(uint32_t number, std::chrono::milliseconds patience = managersPatience);
Code minimiseWindow(uint32_t number, bool on);
Code keepWindowInView(uint32_t number, bool on);
std::shared_ptr<const void> letThroughWindows(const std::vector<uint32_t>& windows);
/// A zoomed window gets its own size back for it, and then fills the display that it came to if it `staysZoomed`.
Code moveWindow(uint32_t number, Point to, bool staysZoomed = false);
Code resizeWindow(uint32_t number, Size to);
Code closeWindow(uint32_t number);
Code zoomWindow(uint32_t number);
Code setFullScreen(uint32_t number, bool on);

}  // namespace Desktop
