#include "Desktop/Capture/Capture.h"

#include <xcb/xfixes.h>
#include <cmath>

#include "Base/Threads/Monitor.h"
#include "Desktop/Capture/ScreenStream.h"
#include "Desktop/Windows/Windows.h"

namespace Desktop {
namespace {

/// The whole pixels nearest to what both cover, at least one.
Rectangle wholePart(const Rectangle& frame, const Rectangle& area) {
  const double left = std::max(frame.x, area.x), top = std::max(frame.y, area.y);
  const double width = std::min(frame.right(), area.right()) - left;
  const double height = std::min(frame.bottom(), area.bottom()) - top;
  if (!(width > 0 && height > 0)) throw CaptureError("The area lies outside of what is captured");
  const double x = std::min(std::floor(left), frame.right() - 1), y = std::min(std::floor(top), frame.bottom() - 1);
  return {x, y, std::clamp(std::round(width), 1.0, frame.right() - x),
          std::clamp(std::round(height), 1.0, frame.bottom() - y)};
}

class ScreenCapture : public Capture {
 public:
  explicit ScreenCapture(CaptureServices services) : services_(std::move(services)) {}

  bool allowed() override;
  Picture still(const Still& request) override;
  std::unique_ptr<Stream> stream(Movie movie) override;
  std::optional<Cursor> cursor() override;

 private:
  std::shared_ptr<const LastSeen> lastSeen();

  const CaptureServices services_;
  Base::Monitor monitor_;
  std::shared_ptr<LastSeen> lastSeen_ GUARDED_BY(monitor_);
};

/// Begins at first use, and anew when the display server came back.
std::shared_ptr<const LastSeen> ScreenCapture::lastSeen() {
  const std::shared_ptr<X11::Connection> x = X11::shared();
  if (!x) throw CaptureError("There is no display to capture");
  if (X11::inWaylandSession()) throw CaptureError("The screen of a Wayland session cannot be captured");
  if (!PixelReader::fits(*x)) throw CaptureError("The display server keeps its pixels in a form that is not known");
  Base::Monitor::Hold hold(monitor_);
  if (!lastSeen_ || !lastSeen_->alive()) {
    lastSeen_ = LastSeen::start([this] {
      std::vector<Window> showing = services_.windows.windows(true);
      std::erase_if(showing, [&](const Window& each) { return !services_.hidden(each); });
      return showing;
    });
  }
  if (!lastSeen_) throw CaptureError("The display server does not keep the pictures of covered windows");
  return lastSeen_;
}

bool ScreenCapture::allowed() {
  try {
    return lastSeen() != nullptr;
  } catch (const CaptureError&) {
    return false;
  }
}

Picture ScreenCapture::still(const Still& request) {
  const std::shared_ptr<const LastSeen> lastSeen = this->lastSeen();
  const std::shared_ptr<X11::Connection> x = X11::shared();
  if (!x) throw CaptureError("There is no display to capture");
  SubjectReader reader(x, services_, lastSeen);
  const Rectangle frame = reader.frame(request.subject);
  const Rectangle part = wholePart(frame, request.area.value_or(frame));
  const Pixels pixels = reader.read(request.subject, part, request.ownOnly);
  return Picture::ofBGRA(pixels.bytes, pixels.width, pixels.height, pixels.stride, pixels.opaque);
}

std::unique_ptr<Capture::Stream> ScreenCapture::stream(Movie movie) {
  const std::shared_ptr<const LastSeen> lastSeen = this->lastSeen();
  std::string why;
  std::shared_ptr<X11::Connection> x = X11::Connection::open(&why);
  if (!x) throw CaptureError("The screen cannot be captured: " + why);
  return std::make_unique<ScreenStream>(std::move(x), services_, lastSeen, std::move(movie));
}

std::optional<Cursor> ScreenCapture::cursor() {
  const std::shared_ptr<X11::Connection> x = X11::shared();
  auto answer = x ? X11_ASK(*x, xfixes_get_cursor_image) : nullptr;
  if (!answer) return std::nullopt;
  const uint32_t* pixels = xcb_xfixes_get_cursor_image_cursor_image(answer.get());
  return Cursor{.serial = answer->cursor_serial,
                .hotSpot = {double(answer->xhot), double(answer->yhot)},
                .place = {double(answer->x), double(answer->y)},
                .picture = Picture::ofBGRA(reinterpret_cast<const uint8_t*>(pixels), answer->width, answer->height,
                                           size_t(answer->width) * 4, false)};
}

}  // namespace

std::unique_ptr<Capture> makeCapture(Windows& windows, std::function<bool(const Window&)> hidden,
                                     std::function<bool()> locked) {
  return std::make_unique<ScreenCapture>(CaptureServices{windows, std::move(hidden), std::move(locked)});
}

}  // namespace Desktop
