#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "Desktop/Capture/Capture.h"
#include "PlimCore/Shared/Errors.h"

namespace Desktop {
class Session;
class Windows;
}  // namespace Desktop

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Nanoseconds on the monotonic clock of this machine.
uint64_t hostNs();

struct CapturedFrame {
  std::shared_ptr<const Desktop::Planes> pixels;
  uint64_t arrivedNs = 0;
};

/// The moving picture of a display or a window for the devices that watch. One thread at a time works it; the frames
/// come on another.
class ScreenCapture {
 public:
  struct Services {
    const PlimCore::Policy& policy;
    Desktop::Capture& capture;
    Desktop::Windows& windows;
    Desktop::Session& session;
    std::function<void(CapturedFrame)> onFrame;             ///< returns at once
    std::function<void(const std::string& why)> onStopped;  ///< the capture ended by itself; returns at once
  };

  explicit ScreenCapture(Services services);

  /// Gives the place of what is shown, in points of the desktop. Throws Desktop::CaptureError; what was shown before
  /// goes on when the display or window is not there.
  Desktop::Rectangle show(const Desktop::Subject& target);
  /// No frame comes any more once this returns.
  void stop();
  /// Shows the same at another size, `scale` times that of a dense display; missing when nothing is shown.
  std::optional<std::pair<Desktop::Subject, Desktop::Rectangle>> rescale(double scale);
  /// The window has another size now. False when it is not what is shown.
  bool resize(uint32_t window, Desktop::Size to);

 private:
  std::pair<int, int> pixelsOf(Desktop::Size size) const;
  std::optional<Desktop::Rectangle> placeOf(const Desktop::Subject& target) const;

  const Services services_;
  double scale_;
  std::optional<Desktop::Subject> target_;
  std::unique_ptr<Desktop::Capture::Stream> stream_;
};

}  // namespace plim_host
