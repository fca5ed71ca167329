#include "plim-host/OwnWindows/MainWindows.h"

#include <stdexcept>

#include "Desktop/Picture.h"

namespace plim_host {

MainWindows::MainWindows() { Desktop::Picture(1, 1).png(); }

void MainWindows::serve() {
  Base::Monitor::Hold hold(monitor_);
  hold.wait([&] { return wanted_ || ended_; });
  if (ended_) return;
  try {
    windows_ = HostWindows::open();
  } catch (const std::exception& error) {
    problem_ = error.what();
  }
  hold.changed();
  if (windows_) {
    hold.away([&] { windows_->run(); });
  }
  hold.wait([&] { return ended_; });
}

void MainWindows::end() {
  Base::Monitor::Hold hold(monitor_);
  ended_ = true;
  if (windows_) windows_->end();
  hold.changed();
}

HostWindows& MainWindows::opened() {
  Base::Monitor::Hold hold(monitor_);
  wanted_ = true;
  hold.changed();
  hold.wait([&] { return windows_ || ended_ || !problem_.empty(); });
  if (!windows_) throw std::runtime_error(problem_.empty() ? "the host ends" : problem_);
  return *windows_;
}

}  // namespace plim_host
