#include "Desktop/Windows/Origin.h"

#include <algorithm>

#include "Desktop/X11/Properties.h"

namespace Desktop {

using X11::Property;

std::optional<uint32_t> askedForAt(uint32_t window) {
  const std::shared_ptr<X11::Connection> x = X11::shared();
  if (!x) return std::nullopt;
  Property own(*x, window, "_NET_WM_USER_TIME"), place(*x, window, "_NET_WM_USER_TIME_WINDOW");
  std::optional<uint32_t> at = own.number();
  if (const std::optional<uint32_t> other = place.number(); !at && other) {
    at = Property(*x, *other, "_NET_WM_USER_TIME").number();
  }
  return at.value_or(0) ? at : std::nullopt;
}

uint32_t serverTime(double at) { return static_cast<uint32_t>(static_cast<uint64_t>(at * 1000)); }

double secondsSince(uint32_t serverMoment, double now) {
  return static_cast<int32_t>(serverTime(now) - serverMoment) / 1000.0;
}

Told toldBy(uint32_t window) {
  const std::shared_ptr<X11::Connection> x = X11::shared();
  if (!x) return Told::own;
  Property place(*x, window, "_NET_WM_USER_TIME_WINDOW"), names(*x, window, "WM_CLASS");
  const std::string its = names.bytes().value_or("");
  if (its.starts_with("libreoffice") || its.starts_with("soffice")) return Told::lastKey;
  return place.number() ? Told::asker : Told::own;  // as GTK does
}

bool isDialog(uint32_t window) {
  const std::shared_ptr<X11::Connection> x = X11::shared();
  return x && std::ranges::count(Property(*x, window, "_NET_WM_WINDOW_TYPE").numbers(),
                                 x->atom("_NET_WM_WINDOW_TYPE_DIALOG")) > 0;
}

}  // namespace Desktop
