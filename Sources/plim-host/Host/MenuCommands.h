#pragma once

#include <functional>

#include "PlimHost/Review/ReviewPair.h"
#include "plim-host/MenuBar/CommentPin.h"

namespace plim_host {

class AgentServices;
class HostWindows;
struct Host;

/// What the rows of the panel start that is not a window of its own area.
class MenuCommands {
 public:
  struct Services {
    Host& host;
    AgentServices& agents;
    HostWindows& windows;
    uint16_t port;              ///< for devices
    std::function<void()> end;  ///< of the host's loop
  };
  /// Before the loop runs. References outlive this.
  explicit MenuCommands(const Services& services);

 private:
  CommentPin comments_;
  ReviewPair apps_;
};

}  // namespace plim_host
