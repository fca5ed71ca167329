#pragma once

#include <initializer_list>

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

/// Asks the window manager for something: a client message to the root about `window`, in the name of a pager.
void askManager(Connection& connection, xcb_window_t window, std::string_view message,
                std::initializer_list<uint32_t> data);

/// Whether the running window manager says that it knows `name`.
bool managerKnows(Connection& connection, std::string_view name);

/// The process behind an X client's window, as the server knows it; 0 for one on another machine.
std::vector<pid_t> processesOf(Connection& connection, const std::vector<xcb_window_t>& windows);

}  // namespace Desktop::X11
