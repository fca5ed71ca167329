#include "Desktop/Accessibility/Places.h"

#include <algorithm>
#include <cmath>

#include "Desktop/X11/Connection.h"

namespace Desktop {

namespace {

/// The window without title bar and borders.
std::optional<Rectangle> inside(uint32_t number) {
  auto x = X11::shared();
  if (!x) return std::nullopt;
  auto size = X11_ASK(*x, get_geometry, number);
  auto place = X11_ASK(*x, translate_coordinates, number, x->root(), 0, 0);
  if (!size || !place) return std::nullopt;
  return Rectangle{double(place->dst_x), double(place->dst_y), double(size->width), double(size->height)};
}

bool near(double a, double b, double slack) { return std::abs(a - b) <= slack; }

/// GTK 4 counts its shadow out of the window's size, and gives no place.
constexpr double shadow = 64;

bool fits(const Rectangle& element, const Rectangle& window, Toolkit toolkit) {
  if (toolkit == Toolkit::gtk4) {
    return near(element.width, window.width, shadow) && near(element.height, window.height, shadow);
  }
  return near(element.x, window.x, 2) && near(element.y, window.y, 2) && near(element.width, window.width, 2) &&
         near(element.height, window.height, 2);
}

size_t commonBeginning(std::string_view a, std::string_view b) {
  return std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
}

}  // namespace

std::optional<Window> windowOf(Windows& windows, int32_t pid, Toolkit toolkit, const Properties& element) {
  std::vector<Window> candidates = windows.windows(false);
  std::erase_if(candidates, [&](const Window& each) { return each.pid != pid; });
  if (element.frame) {
    std::vector<Window> fitting;
    for (const Window& each : candidates) {
      auto inner = inside(each.number);
      if (fits(*element.frame, each.frame, toolkit) || (inner && fits(*element.frame, *inner, toolkit))) {
        fitting.push_back(each);
      }
    }
    if (!fitting.empty()) candidates = std::move(fitting);
    if (candidates.size() == 1) return candidates.front();
  }
  // Several at one place, or none that shows: the titles begin alike, whatever a program writes behind them.
  std::optional<Window> best;
  size_t most = 0;
  for (const Window& each : candidates) {
    std::string title = each.title.value_or("");
    size_t common = title == element.title ? std::string::npos : commonBeginning(title, element.title);
    if (common <= most) continue;
    best = each;
    most = common;
  }
  return best;
}

Point originOf(Windows& windows, int32_t pid, Toolkit toolkit, const Properties& window) {
  if (toolkit != Toolkit::gtk4 || !window.frame) return {};
  auto found = windowOf(windows, pid, toolkit, window);
  auto frame = found ? inside(found->number) : std::nullopt;
  if (!frame) return {};
  return {frame->x + (frame->width - window.frame->width) / 2, frame->y + (frame->height - window.frame->height) / 2};
}

}  // namespace Desktop
