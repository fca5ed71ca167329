#include "Desktop/Windows/Displays.h"

#include <sys/uio.h>
#include <xcb/randr.h>
#include <xcb/xcbext.h>
#include <xcb/xtest.h>

#include <algorithm>
#include <cmath>

#include "Desktop/Windows/WindowActs.h"
#include "Desktop/Windows/WindowList.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Pointer.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

using X11::Property;

/// Monitors came with version 1.5.
bool hasMonitors(X11::Connection& x) {
  if (!x.has(xcb_randr_id)) return false;
  auto version = X11_ASK(x, randr_query_version, 1, 5);
  return version && (version->major_version > 1 || version->minor_version >= 5);
}

Size screenSize(X11::Connection& x) {
  auto root = X11_ASK(x, get_geometry, x.root());
  return root ? Size{double(root->width), double(root->height)} : Size{};
}

}  // namespace

std::vector<Display> displaysOf(X11::Connection& x) {
  if (!hasMonitors(x)) {
    Size all = screenSize(x);
    return {{.id = 1, .name = "screen", .frame = {0, 0, all.width, all.height}, .main = true}};
  }
  std::vector<Display> found;
  auto answer = X11_ASK(x, randr_get_monitors, x.root(), true);
  if (!answer) return found;
  for (auto each = xcb_randr_get_monitors_monitors_iterator(answer.get()); each.rem;
       xcb_randr_monitor_info_next(&each)) {
    const xcb_randr_monitor_info_t& monitor = *each.data;
    found.push_back({.id = monitor.name,
                     .name = x.name(monitor.name),
                     .frame = {double(monitor.x), double(monitor.y), double(monitor.width), double(monitor.height)},
                     .main = monitor.primary != 0});
  }
  return found;
}

bool coversOne(const Rectangle& frame, const std::vector<Display>& displays) {
  constexpr double rim = 2;  // some leave a pixel of it
  return std::ranges::any_of(displays, [&](const Display& each) {
    const Rectangle& display = each.frame;
    return frame.x <= display.x + rim && frame.y <= display.y + rim && frame.right() >= display.right() - rim &&
           frame.bottom() >= display.bottom() - rim;
  });
}

std::vector<Rectangle> workAreas(X11::Connection& x) {
  const uint32_t desktop = Property(x, x.root(), "_NET_CURRENT_DESKTOP").number().value_or(0);
  const std::vector<uint32_t> all = Property(x, x.root(), "_GTK_WORKAREAS_D" + std::to_string(desktop)).numbers();
  std::vector<Rectangle> areas;
  for (size_t i = 0; i + 3 < all.size(); i += 4) {
    areas.push_back({double(all[i]), double(all[i + 1]), double(all[i + 2]), double(all[i + 3])});
  }
  const Size whole = screenSize(x);
  if (areas.empty()) areas.push_back({0, 0, whole.width, whole.height});
  return areas;
}

namespace {

/// The strips along the edges of the screen that panels keep for themselves.
struct Strips {
  std::vector<Rectangle> left, right, top, bottom;
};

Strips stripsOf(X11::Connection& x) {
  std::vector<uint32_t> clients = X11::managedWindows(x);
  std::vector<Property> asked;
  for (uint32_t each : clients) asked.emplace_back(x, each, "_NET_WM_STRUT_PARTIAL");
  auto [width, height] = screenSize(x);
  Strips strips;
  for (Property& each : asked) {
    std::vector<uint32_t> strut = each.numbers();
    if (strut.size() < 12) continue;
    std::vector<double> s(strut.begin(), strut.end());
    if (s[0] > 0) strips.left.push_back({0, s[4], s[0], s[5] - s[4] + 1});
    if (s[1] > 0) strips.right.push_back({width - s[1], s[6], s[1], s[7] - s[6] + 1});
    if (s[2] > 0) strips.top.push_back({s[8], 0, s[9] - s[8] + 1, s[2]});
    if (s[3] > 0) strips.bottom.push_back({s[10], height - s[3], s[11] - s[10] + 1, s[3]});
  }
  return strips;
}

/// What the strips leave of a display. One that would take it whole lies there for a display further in.
Rectangle visiblePart(const Rectangle& frame, const Strips& strips) {
  double left = frame.x, right = frame.right(), top = frame.y, bottom = frame.bottom();
  for (const Rectangle& each : strips.left) {
    if (each.meets(frame) && each.right() < frame.right()) left = std::max(left, each.right());
  }
  for (const Rectangle& each : strips.right) {
    if (each.meets(frame) && each.x > frame.x) right = std::min(right, each.x);
  }
  for (const Rectangle& each : strips.top) {
    if (each.meets(frame) && each.bottom() < frame.bottom()) top = std::max(top, each.bottom());
  }
  for (const Rectangle& each : strips.bottom) {
    if (each.meets(frame) && each.y > frame.y) bottom = std::min(bottom, each.y);
  }
  return {left, top, std::max(0.0, right - left), std::max(0.0, bottom - top)};
}

/// A place for a display beside the others, and the screen that it takes; missing when the server has no such room.
struct Place {
  Point corner;
  Size screen;
};

std::optional<Place> placeFor(X11::Connection& x, int width, int height) {
  double right = 0, bottom = 0;
  for (const Display& each : displaysOf(x)) {
    right = std::max(right, each.frame.right());
    bottom = std::max(bottom, each.frame.bottom());
  }
  Size now = screenSize(x), most = now;
  if (auto range = X11_ASK(x, randr_get_screen_size_range, x.root())) {
    most = {std::max(now.width, double(range->max_width)), std::max(now.height, double(range->max_height))};
  }
  Place beside{{right, 0}, {std::max(now.width, right + width), std::max(now.height, double(height))}};
  Place below{{0, bottom}, {std::max(now.width, double(width)), std::max(now.height, bottom + height)}};
  for (const Size& room : {now, most}) {
    for (const Place& each : {beside, below}) {
      if (each.screen.width <= room.width && each.screen.height <= room.height) return each;
    }
  }
  return std::nullopt;
}

uint32_t millimetres(double pixels) { return static_cast<uint32_t>(std::lround(pixels / 110 * 25.4)); }

void setScreenSize(X11::Connection& x, Size size) {
  xcb_randr_set_screen_size(x, x.root(), size.width, size.height, millimetres(size.width), millimetres(size.height));
}

/// Adds a monitor without an output; false when the server refuses. libxcb 1.15 gets the length of this request wrong
/// and ends the process, so its bytes are sent as they are.
bool addMonitor(X11::Connection& x, uint32_t name, Point corner, int width, int height) {
  struct {
    xcb_randr_set_monitor_request_t head;
    xcb_randr_monitor_info_t monitor;
  } request = {.head = {.window = x.root()},
               .monitor = {.name = name,
                           .x = static_cast<int16_t>(corner.x),
                           .y = static_cast<int16_t>(corner.y),
                           .width = static_cast<uint16_t>(width),
                           .height = static_cast<uint16_t>(height),
                           .width_in_millimeters = millimetres(width),
                           .height_in_millimeters = millimetres(height)}};
  static_assert(sizeof request == 32);
  iovec parts[3] = {{}, {}, {&request, sizeof request}};  // the library writes the first two
  xcb_protocol_request_t protocol = {1, &xcb_randr_id, XCB_RANDR_SET_MONITOR, true};
  xcb_void_cookie_t sent = {xcb_send_request(x, XCB_REQUEST_CHECKED, parts + 2, &protocol)};
  X11::Owned<xcb_generic_error_t> error(xcb_request_check(x, sent));
  return !error && x.alive();
}

/// Whether clicks get there. Of a monitor without an output a server may show nothing, and keep the pointer off it.
bool letsPointerIn(X11::Connection& x, Point middle) {
  auto before = x.has(xcb_test_id) ? X11_ASK(x, query_pointer, x.root()) : nullptr;
  if (!before) return true;
  const bool came = X11::reachesWithPointer(x, middle);
  X11::movePointer(x, {double(before->root_x), double(before->root_y)});
  return came;
}

/// Windows that lie there come to the same place on the main display, as far as they fit.
void moveWindowsHome(X11::Connection& x, const Rectangle& from, const Rectangle& home) {
  for (const Window& each : readWindows(x, X11::managedWindows(x))) {
    if (each.layer != 0 || !from.contains(each.frame.center())) continue;
    auto fitted = [](double offset, double size, double room) { return std::max(0.0, std::min(offset, room - size)); };
    moveWindow(each.number,
               {home.x + fitted(each.frame.x - from.x, each.frame.width, home.width),
                home.y + fitted(each.frame.y - from.y, each.frame.height, home.height)},
               true);
  }
}

}  // namespace

Displays::~Displays() {
  Base::Monitor::Hold hold(monitor_);
  if (own_.empty()) return;
  if (auto x = connection()) {
    for (uint32_t each : std::vector(own_)) removeLocked(*x, each);
  }
}

/// The shared connection, without the displays that a crashed process left there.
std::shared_ptr<X11::Connection> Displays::connection() {
  auto x = X11::shared();
  if (!x || x == last_.lock()) return x;
  last_ = x;
  own_.clear();
  before_.reset();
  std::vector<uint32_t> left = trace_.leftBehind(*x);
  if (left.size() < 2) return x;
  if (left[0]) before_ = {left[0], left[1]};
  own_.assign(left.begin() + 2, left.end());
  for (uint32_t each : std::vector(own_)) removeLocked(*x, each);
  trace_.erase(*x);
  return x;
}

void Displays::remember(X11::Connection& x) {
  if (own_.empty()) return trace_.erase(x);
  auto [width, height] = before_.value_or(std::pair(0, 0));
  std::vector<uint32_t> numbers = {static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
  numbers.insert(numbers.end(), own_.begin(), own_.end());
  trace_.write(x, numbers);
}

std::vector<Display> Displays::list() {
  Base::Monitor::Hold hold(monitor_);
  auto x = connection();
  if (!x) return {};
  std::vector<Display> all = displaysOf(*x);
  if (!all.empty() && std::none_of(all.begin(), all.end(), [](const Display& each) { return each.main; })) {
    all.front().main = true;
  }
  Strips strips = stripsOf(*x);
  for (Display& each : all) {
    each.visible = visiblePart(each.frame, strips);
    each.own = std::find(own_.begin(), own_.end(), each.id) != own_.end();
  }
  std::stable_sort(all.begin(), all.end(), [](const Display& a, const Display& b) {
    return a.main != b.main ? a.main : a.frame.x < b.frame.x;
  });
  return all;
}

std::vector<std::string> Displays::missingFor(int width, int height) {
  Base::Monitor::Hold hold(monitor_);
  auto x = connection();
  if (!x) return {"a display server"};
  if (!hasMonitors(*x)) return {"RandR 1.5"};
  if (!placeFor(*x, width, height)) return {"room for a second monitor"};
  return {};
}

uint32_t Displays::make(const std::string& name, int width, int height) {
  Base::Monitor::Hold hold(monitor_);
  auto x = connection();
  if (!x) throw DisplayRefused("there is no display server");
  if (!hasMonitors(*x)) throw DisplayRefused("the display server has no RandR 1.5");
  uint32_t id = x->atom(name);
  if (std::find(own_.begin(), own_.end(), id) != own_.end()) removeLocked(*x, id);
  std::optional<Place> place = placeFor(*x, width, height);
  if (!place) throw DisplayRefused("the screen has no room for a second monitor");

  Size now = screenSize(*x);
  if (place->screen != now && !before_) before_ = {now.width, now.height};
  own_.push_back(id);
  remember(*x);
  if (place->screen != now) setScreenSize(*x, place->screen);
  const bool added = addMonitor(*x, id, place->corner, width, height);
  if (added && letsPointerIn(*x, Rectangle{place->corner.x, place->corner.y, double(width), double(height)}.center()))
    return id;
  removeLocked(*x, id);
  throw DisplayRefused(added ? "the display server keeps the pointer on real monitors, so nobody could click on another"
                             : "the display server refused the monitor");
}

void Displays::remove(uint32_t id) {
  Base::Monitor::Hold hold(monitor_);
  auto x = connection();
  if (x && std::find(own_.begin(), own_.end(), id) != own_.end()) removeLocked(*x, id);
}

void Displays::removeLocked(X11::Connection& x, uint32_t id) {
  std::vector<Display> all = displaysOf(x);
  auto mine = std::find_if(all.begin(), all.end(), [&](const Display& each) { return each.id == id; });
  auto home = std::find_if(all.begin(), all.end(), [&](const Display& each) { return each.main; });
  if (home == all.end())
    home = std::find_if(all.begin(), all.end(), [&](const Display& each) { return each.id != id; });
  if (mine != all.end() && home != all.end()) moveWindowsHome(x, mine->frame, home->frame);
  if (mine != all.end()) xcb_randr_delete_monitor(x, x.root(), id);
  std::erase(own_, id);
  if (own_.empty() && before_) {
    setScreenSize(x, {double(before_->first), double(before_->second)});
    before_.reset();
  }
  remember(x);
  x.synchronise();
}

}  // namespace Desktop
