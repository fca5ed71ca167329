#pragma once

#include <functional>

namespace plim_host {

/// The libraries of windows end the process on the spot when the display is gone. While this lives, `end` comes before
/// that, on the thread that fails, and the process ends well. One at a time, made on the thread of the windows.
class ExitWatch {
 public:
  explicit ExitWatch(std::function<void()> end);
  ~ExitWatch();
  ExitWatch(const ExitWatch&) = delete;
};

}  // namespace plim_host
