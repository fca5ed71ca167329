#include "PlimHost/Stream/ScreenCapture.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Session/Session.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Windows/HiddenWindows.h"

namespace plim_host {

using Desktop::Subject;

namespace {

/// Scales are meant for displays with so many pixels a point. Ours have one, and a picture with more shows no more.
constexpr double density = 2;

int even(double length) { return std::max(static_cast<int>(length) & ~1, 2); }

}  // namespace

uint64_t hostNs() {
  auto now = std::chrono::steady_clock::now().time_since_epoch();
  return static_cast<uint64_t>(std::chrono::duration_cast<std::chrono::nanoseconds>(now).count());
}

ScreenCapture::ScreenCapture(Services services)
    : services_(std::move(services)), scale_(services_.policy.hostCaptureScale) {}

std::pair<int, int> ScreenCapture::pixelsOf(Desktop::Size size) const {
  const double pixels = std::min(density * scale_, 1.0);
  return {even(size.width * pixels), even(size.height * pixels)};
}

std::optional<Desktop::Rectangle> ScreenCapture::placeOf(const Subject& target) const {
  if (target.kind == Subject::Kind::window) {
    auto window = services_.windows.window(target.number);
    return window && !HiddenWindows::holds(*window) ? std::optional(window->frame) : std::nullopt;
  }
  for (const Desktop::Display& each : services_.windows.displays()) {
    if (each.id == target.number) return each.frame;
  }
  return std::nullopt;
}

Desktop::Rectangle ScreenCapture::show(const Subject& target) {
  const bool isDisplay = target.kind == Subject::Kind::display;
  auto place = placeOf(target);
  if (!place && isDisplay) {
    services_.session.wakeDisplay();
    Base::pause(Base::monotonicClock(), services_.policy.displayWakeWait);
    place = placeOf(target);
  }
  if (!place) {
    throw Desktop::CaptureError((isDisplay ? "no display " : "no window ") + std::to_string(target.number));
  }
  auto [width, height] = pixelsOf({place->width, place->height});
  stop();
  stream_ = services_.capture.stream({.subject = target,
                                      .width = width,
                                      .height = height,
                                      .fps = static_cast<int>(services_.policy.hostFPS),
                                      .onFrame =
                                          [this](auto planes) {
                                            services_.onFrame({std::move(planes), hostNs()});
                                          },
                                      .onEnd = services_.onStopped});
  target_ = target;
  return *place;
}

void ScreenCapture::stop() {
  stream_.reset();
  target_.reset();
}

std::optional<std::pair<Subject, Desktop::Rectangle>> ScreenCapture::rescale(double scale) {
  scale_ = scale;
  if (!target_) return std::nullopt;
  const Subject target = *target_;
  return std::pair(target, show(target));
}

bool ScreenCapture::resize(uint32_t window, Desktop::Size to) {
  if (!stream_ || target_ != Subject{Subject::Kind::window, window}) return false;
  auto [width, height] = pixelsOf(to);
  stream_->resize(width, height);
  return true;
}

}  // namespace plim_host
