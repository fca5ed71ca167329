#include "Desktop/Windows/Origin.h"

#include <algorithm>

#include "Base/Time/Clock.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {

using X11::Property;

std::optional<double> askedForAt(uint32_t window) {
  const std::shared_ptr<X11::Connection> x = X11::shared();
  if (!x) return std::nullopt;
  Property own(*x, window, "_NET_WM_USER_TIME"), place(*x, window, "_NET_WM_USER_TIME_WINDOW");
  std::optional<uint32_t> at = own.number();
  if (const std::optional<uint32_t> other = place.number(); !at && other) {
    at = Property(*x, *other, "_NET_WM_USER_TIME").number();
  }
  if (!at.value_or(0)) return std::nullopt;
  // The server counts milliseconds of the same clock, and begins anew after 50 days.
  const double now = Base::monotonicClock().now();
  const uint32_t age = static_cast<uint32_t>(static_cast<uint64_t>(now * 1000)) - *at;
  return now - static_cast<int32_t>(age) / 1000.0;
}

bool isDialog(uint32_t window) {
  const std::shared_ptr<X11::Connection> x = X11::shared();
  return x && std::ranges::count(Property(*x, window, "_NET_WM_WINDOW_TYPE").numbers(),
                                 x->atom("_NET_WM_WINDOW_TYPE_DIALOG")) > 0;
}

}  // namespace Desktop
