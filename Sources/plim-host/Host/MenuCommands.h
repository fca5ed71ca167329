#pragma once

#include <functional>

#include "PlimHost/Review/ReviewPair.h"
#include "plim-host/MenuBar/CommentPin.h"
#include "plim-host/MenuBar/WelcomeShow.h"
#include "plim-host/Start/PairCommand.h"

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

  /// Somebody opened an address of plim's own kind.
  void open(const std::string& address) { welcome_.opened(address); }

 private:
  CommentPin comments_;
  ReviewPair apps_;
  PairingWindow pairing_;
  WelcomeShow welcome_;
};

}  // namespace plim_host
