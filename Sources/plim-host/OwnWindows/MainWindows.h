#pragma once

#include <string>

#include "Base/Threads/Monitor.h"
#include "plim-host/OwnWindows/HostWindows.h"

namespace plim_host {

/// The windows of a running host. The main thread serves them; they are opened when the first is wanted.
class MainWindows {
 public:
  /// On the main thread, before others work: pictures made elsewhere first would keep the windows from opening.
  MainWindows();

  /// Returns after `end`.
  void serve();
  void end();

  /// Any other thread. Throws std::runtime_error when there can be none.
  HostWindows& opened();

 private:
  Base::Monitor monitor_;
  bool wanted_ = false, ended_ = false;
  std::string problem_;
  std::unique_ptr<HostWindows> windows_;
};

}  // namespace plim_host
