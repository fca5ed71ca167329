#pragma once

#include <memory>

#include "Desktop/DBus/Bus.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

/// The program that makes other characters of what the keys say, such as Hangul of Latin letters. Not for several
/// threads at once.
class InputMethod {
 public:
  /// Whether one is switched on; true also for one that does not tell.
  bool isOn(X11::Connection& x);

 private:
  DBus::Owned<GDBusConnection> session_;
};

}  // namespace Desktop
