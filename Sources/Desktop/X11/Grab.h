#pragma once

#include "Desktop/X11/Connection.h"

namespace Desktop::X11 {

/// Holds up all other programs while it lives, so that what was asked before something is changed is still so then. For
/// a moment only, in which nobody else may be waited for.
class Grab {
 public:
  explicit Grab(Connection& connection) : connection_(connection) { xcb_grab_server(connection_); }
  ~Grab() {
    xcb_ungrab_server(connection_);
    connection_.synchronise();
  }
  Grab(const Grab&) = delete;
  Grab& operator=(const Grab&) = delete;

 private:
  Connection& connection_;
};

}  // namespace Desktop::X11
