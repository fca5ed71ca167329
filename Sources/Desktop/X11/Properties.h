#pragma once

#include "Desktop/X11/Connection.h"

namespace Desktop::X11 {

/// A property of a window. It is asked for when this is made and waited for when it is read, so that many can be under
/// way at once. Read it once.
class Property {
 public:
  Property(Connection& connection, xcb_window_t window, std::string_view name);
  Property(Property&& other) noexcept : connection_(other.connection_), cookie_(std::exchange(other.cookie_, {})) {}
  ~Property();

  /// Its 32-bit numbers; empty when there are none.
  std::vector<uint32_t> numbers();
  std::optional<uint32_t> number();
  /// Its bytes; missing when it is not set.
  std::optional<std::string> bytes();

 private:
  Owned<xcb_get_property_reply_t> take();

  Connection* connection_;
  xcb_get_property_cookie_t cookie_;
};

}  // namespace Desktop::X11
