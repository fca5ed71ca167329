#pragma once

#include "Desktop/Windows/Windows.h"

/// What the window manager does to a window for us. Each act waits until the window's state is as asked for.
namespace Desktop {

Code raiseWindow(uint32_t number);
Code minimiseWindow(uint32_t number, bool on);
Code keepWindowInView(uint32_t number, bool on);
std::shared_ptr<const void> letThroughWindows(const std::vector<uint32_t>& windows);
Code moveWindow(uint32_t number, Point to);
Code resizeWindow(uint32_t number, Size to);
Code closeWindow(uint32_t number);
Code zoomWindow(uint32_t number);
Code setFullScreen(uint32_t number, bool on);

}  // namespace Desktop
