#include "Desktop/Capture/SubjectReader.h"

#include <fmt/format.h>
#include <xcb/composite.h>

#include "Desktop/Capture/Composition.h"
#include "Desktop/Windows/Windows.h"
#include "Desktop/X11/Clients.h"

namespace Desktop {
namespace {

[[noreturn]] void closed() { throw CaptureError("The window closed while its picture was taken"); }

}  // namespace

Rectangle SubjectReader::frame(const Subject& subject) const {
  if (subject.kind == Subject::Kind::window) {
    if (std::optional<Window> window = services_.windows.window(subject.number)) return window->frame;
    throw CaptureError(fmt::format("There is no window {}", subject.number));
  }
  for (const Display& each : services_.windows.displays()) {
    if (each.id == subject.number) return each.frame;
  }
  throw CaptureError(fmt::format("There is no display {}", subject.number));
}

xcb_window_t SubjectReader::holder(const Subject& subject) const {
  return subject.kind == Subject::Kind::window ? X11::outermost(*x_, {subject.number}).front() : x_->root();
}

Pixels SubjectReader::read(const Subject& subject, const Rectangle& part) {
  if (subject.kind == Subject::Kind::window) return readWindow(subject.number, part);
  return readDisplay(part);
}

Pixels SubjectReader::readWindow(xcb_window_t window, const Rectangle& part) {
  const xcb_window_t holder = X11::outermost(*x_, {window}).front();
  auto about = X11_ASK(*x_, get_window_attributes, window);
  auto place = X11_ASK(*x_, get_geometry, holder);
  if (!about || !place) closed();
  // The picture can be larger than the frame, by shadows, and smaller, when it is an old one.
  Pixels read;
  auto cut = [&](const LastSeen::Picture& picture) {
    const int left = std::clamp(int(part.x) - place->x, 0, picture.width - 1);
    const int top = std::clamp(int(part.y) - place->y, 0, picture.height - 1);
    read = pixels_.read(picture.pixmap, left, top, std::min(int(part.width), picture.width - left),
                        std::min(int(part.height), picture.height - top));
  };
  if (about->map_state == XCB_MAP_STATE_VIEWABLE) {
    lastSeen_->settle();
    const X11::Pixmap pixmap(*x_);
    xcb_composite_name_window_pixmap(*x_, holder, pixmap);
    if (auto size = X11_ASK(*x_, get_geometry, pixmap)) cut({pixmap, size->width, size->height});
  } else if (!lastSeen_->with(holder, cut)) {
    throw CaptureError("The window is out of sight and was not seen before");
  }
  if (!read.bytes) closed();
  return read;
}

/// The children of the root that hold hidden windows within the part.
std::vector<xcb_window_t> SubjectReader::hiddenWindows(const Rectangle& part) const {
  std::vector<xcb_window_t> found;
  for (const Window& each : services_.windows.windows(true)) {
    if (services_.hidden(each) && each.frame.meets(part)) found.push_back(each.number);
  }
  return X11::outermost(*x_, std::move(found));
}

Pixels SubjectReader::readDisplay(const Rectangle& part) {
  // Looked for before and after, for one that comes or goes meanwhile.
  const bool before = !hiddenWindows(part).empty();
  Pixels read;
  if (!before) read = pixels_.read(x_->root(), part.x, part.y, part.width, part.height);
  if (before || !hiddenWindows(part).empty()) {
    lastSeen_->settle();
    const X11::Pixmap composed = composeWithout(*x_, part, [&] { return hiddenWindows(part); });
    read = pixels_.read(composed, 0, 0, part.width, part.height);
  }
  if (!read.bytes) throw CaptureError("The display server gave no picture of the screen");
  return read;
}

}  // namespace Desktop
