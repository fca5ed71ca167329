#pragma once

#include "Desktop/Capture/Capture.h"
#include "Desktop/Capture/LastSeen.h"
#include "Desktop/Capture/PixelReader.h"

namespace Desktop {

/// What every capture needs beside its own connection.
struct CaptureServices {
  Windows& windows;
  const std::function<bool(const Window&)> hidden;
  const std::function<bool()> locked;
};

/// Reads what displays and windows show. For one thread at a time. Everything here throws CaptureError.
class SubjectReader {
 public:
  SubjectReader(std::shared_ptr<X11::Connection> x, const CaptureServices& services,
                std::shared_ptr<const LastSeen> lastSeen)
      : x_(std::move(x)), services_(services), lastSeen_(std::move(lastSeen)), pixels_(x_) {}

  /// Where the subject lies.
  Rectangle frame(const Subject& subject) const;
  /// The child of the root that holds the window, with its title bar; the root for a display.
  xcb_window_t holder(const Subject& subject) const;
  /// What the part shows, which has to lie within its frame.
  Pixels read(const Subject& subject, const Rectangle& part, bool ownOnly = false);

 private:
  Pixels readWindow(xcb_window_t window, const Rectangle& part, bool ownOnly);
  Pixels readDisplay(const Rectangle& part);
  std::vector<Rectangle> placesBefore(xcb_window_t window) const;
  std::vector<xcb_window_t> hiddenWindows(const Rectangle& part) const;
  std::vector<Rectangle> hiddenPlaces(const Rectangle& part) const;
  X11::Pixmap beneath(const Rectangle& place) const;

  const std::shared_ptr<X11::Connection> x_;
  const CaptureServices& services_;
  const std::shared_ptr<const LastSeen> lastSeen_;
  PixelReader pixels_;
};

}  // namespace Desktop
