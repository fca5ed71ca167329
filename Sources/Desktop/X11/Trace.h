#pragma once

#include "Desktop/X11/Connection.h"

namespace Desktop::X11 {

/// Remembers on the X server what a process changed there for a time only, so that the next one can put it back when
/// the first ended without doing so.
class Trace {
 public:
  explicit Trace(std::string name) : name_(std::move(name)) {}

  /// What a process that is gone left here. `erase` it when all is as it was.
  std::vector<uint32_t> leftBehind(Connection& connection);
  /// Before the change. Where another running process has such a trace, that one stays and this does nothing.
  void write(Connection& connection, const std::vector<uint32_t>& numbers);
  void erase(Connection& connection);

 private:
  const std::string name_;
  xcb_window_t owner_ =
      XCB_NONE;  // holds the selection of this name, which the server takes back when the process ends
};

}  // namespace Desktop::X11
