#include "Desktop/Input/DesktopKeys.h"

#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

constexpr uint16_t own = 0xf000;  // the codes are this and the shortcut's number
constexpr int showDesktop = 36, previousDesktop = 79, nextDesktop = 81;

uint32_t rootNumber(X11::Connection& x, std::string_view property) {
  return X11::Property(x, x.root(), property).number().value_or(0);
}

void askRoot(X11::Connection& x, std::string_view message, uint32_t value) {
  X11::askManager(x, x.root(), message, {value, XCB_CURRENT_TIME});
}

}  // namespace

std::vector<HotKey> desktopKeys(X11::Connection* x) {
  std::vector<HotKey> keys;
  for (int id : {32, 33, 36, 79, 81, 108, 110, 115, 160, 173}) {
    std::string_view needs = id == showDesktop                            ? "_NET_SHOWING_DESKTOP"
                             : id == previousDesktop || id == nextDesktop ? "_NET_CURRENT_DESKTOP"
                                                                          : "";
    if (x && !needs.empty() && X11::managerKnows(*x, needs)) {
      keys.push_back({id, true, static_cast<uint16_t>(own + id), 0});
    } else {
      keys.push_back({id, false, 0xffff, 0});
    }
  }
  return keys;
}

bool isDesktopKey(uint16_t code) {
  return code == own + showDesktop || code == own + previousDesktop || code == own + nextDesktop;
}

void pressDesktopKey(X11::Connection& x, uint16_t code) {
  if (code == own + showDesktop) return askRoot(x, "_NET_SHOWING_DESKTOP", !rootNumber(x, "_NET_SHOWING_DESKTOP"));
  uint32_t now = rootNumber(x, "_NET_CURRENT_DESKTOP"), count = rootNumber(x, "_NET_NUMBER_OF_DESKTOPS");
  if (code == own + previousDesktop && now > 0) askRoot(x, "_NET_CURRENT_DESKTOP", now - 1);
  if (code == own + nextDesktop && now + 1 < count) askRoot(x, "_NET_CURRENT_DESKTOP", now + 1);
}

}  // namespace Desktop
