#include "Desktop/Capture/SubjectReader.h"

#include <fmt/format.h>
#include <xcb/composite.h>

#include <algorithm>
#include <iterator>

#include "Desktop/Capture/Composition.h"
#include "Desktop/Windows/Displays.h"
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

Pixels SubjectReader::read(const Subject& subject, const Rectangle& part, bool ownOnly) {
  lastSeen_->settle();
  if (subject.kind == Subject::Kind::window) return readWindow(subject.number, part, ownOnly);
  return readDisplay(part);
}

Pixels SubjectReader::readWindow(xcb_window_t window, const Rectangle& part, bool ownOnly) {
  const xcb_window_t holder = X11::outermost(*x_, {window}).front();
  auto about = X11_ASK(*x_, get_window_attributes, window);
  auto place = X11_ASK(*x_, get_geometry, holder);
  if (!about || !place) closed();
  const bool titled = !ownOnly && holder != window && drawsTitleBarsApart(*x_);
  // The picture can be larger than the frame, by shadows, and smaller, when it is an old one.
  Pixels read;
  auto cut = [&](const LastSeen::Picture& picture) {
    const int left = std::clamp(int(part.x) - place->x, 0, picture.width - 1);
    const int top = std::clamp(int(part.y) - place->y, 0, picture.height - 1);
    X11::Pixmap whole;
    if (titled) whole = withTitleBar(*x_, window, holder, picture.pixmap, placesBefore(window));
    read = pixels_.read(titled ? whole : picture.pixmap, left, top, std::min(int(part.width), picture.width - left),
                        std::min(int(part.height), picture.height - top));
  };
  if (about->map_state == XCB_MAP_STATE_VIEWABLE) {
    const X11::Pixmap pixmap(*x_);
    xcb_composite_name_window_pixmap(*x_, holder, pixmap);
    if (auto size = X11_ASK(*x_, get_geometry, pixmap)) cut({pixmap, size->width, size->height});
  } else if (!lastSeen_->with(holder, cut)) {
    throw CaptureError("The window is out of sight and was not seen before");
  }
  if (!read.bytes) closed();
  return read;
}

/// Where the screen may show something else than this window: what lies in front of it, and hidden windows that were
/// there a moment ago.
std::vector<Rectangle> SubjectReader::placesBefore(xcb_window_t window) const {
  std::vector<Rectangle> places;
  const bool calm = lastSeen_->isCalm();
  bool before = true;
  for (const Window& each : services_.windows.windows(true)) {
    const bool hidden = services_.hidden(each);
    if (each.number == window) {
      before = false;
    } else if (before || (hidden && !calm)) {
      places.push_back(hidden ? withShadow(each.frame) : each.frame);
    }
  }
  // One that does not show has no place there.
  if (before) places.push_back({0, 0, 1e6, 1e6});
  return places;
}

/// The children of the root that hold hidden windows within the part.
std::vector<xcb_window_t> SubjectReader::hiddenWindows(const Rectangle& part) const {
  std::vector<xcb_window_t> found;
  for (const Window& each : services_.windows.windows(true)) {
    if (services_.hidden(each) && each.frame.meets(part)) found.push_back(each.number);
  }
  return X11::outermost(*x_, std::move(found));
}

/// Where something of the hidden windows may show, with the shadows around them. The desktop's own panels lie above the
/// shadows; some are no windows, and only the screen has their picture.
std::vector<Rectangle> SubjectReader::hiddenPlaces(const Rectangle& part) const {
  std::vector<Rectangle> places;
  std::vector<Rectangle> areas;
  for (const Window& each : services_.windows.windows(true)) {
    if (!services_.hidden(each)) continue;
    if (areas.empty()) areas = workAreas(*x_);
    const auto holds = [&](const Rectangle& area) { return each.frame.common(area) == each.frame; };
    if (std::ranges::none_of(areas, holds)) places.push_back(each.frame.common(part));
    for (const Rectangle& area : areas) places.push_back(withShadow(each.frame).common(area).common(part));
  }
  std::erase_if(places, [](const Rectangle& each) { return each.empty(); });
  return places;
}

/// What lies there beneath the hidden windows; nothing behind a lock.
X11::Pixmap SubjectReader::beneath(const Rectangle& place) const {
  if (!services_.locked()) return composeWithout(*x_, place, lastSeen_->isCalm(), [&] { return hiddenWindows(place); });
  X11::Pixmap black(*x_);
  xcb_create_pixmap(*x_, x_->screen().root_depth, black, x_->root(), place.width, place.height);
  const X11::Resource<xcb_free_gc> brush(*x_);
  xcb_create_gc(*x_, brush, black, XCB_GC_FOREGROUND, &x_->screen().black_pixel);
  const xcb_rectangle_t all = {0, 0, uint16_t(place.width), uint16_t(place.height)};
  xcb_poly_fill_rectangle(*x_, black, brush, 1, &all);
  return black;
}

/// As the screen shows it, which only the screen knows where a compositor draws it. Only the places of hidden windows
/// are put together from what lies there.
Pixels SubjectReader::readDisplay(const Rectangle& part) {
  // Looked for before and after, for one that comes or goes meanwhile.
  std::vector<Rectangle> places = hiddenPlaces(part);
  if (places.empty()) {
    const Pixels read = pixels_.read(x_->root(), part.x, part.y, part.width, part.height);
    if (read.bytes && hiddenPlaces(part).empty()) return read;
  }
  const X11::Pixmap screen(*x_);
  xcb_create_pixmap(*x_, x_->screen().root_depth, screen, x_->root(), part.width, part.height);
  const X11::Resource<xcb_free_gc> brush(*x_);
  const uint32_t withWindows = XCB_SUBWINDOW_MODE_INCLUDE_INFERIORS;
  xcb_create_gc(*x_, brush, x_->root(), XCB_GC_SUBWINDOW_MODE, &withWindows);
  xcb_copy_area(*x_, x_->root(), screen, brush, part.x, part.y, 0, 0, part.width, part.height);
  x_->synchronise();
  std::ranges::move(hiddenPlaces(part), std::back_inserter(places));
  for (const Rectangle& each : places) {
    const X11::Pixmap patch = beneath(each);
    xcb_copy_area(*x_, patch, screen, brush, 0, 0, each.x - part.x, each.y - part.y, each.width, each.height);
  }
  const Pixels read = pixels_.read(screen, 0, 0, part.width, part.height);
  if (!read.bytes) throw CaptureError("The display server gave no picture of the screen");
  return read;
}

}  // namespace Desktop
