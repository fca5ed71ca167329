#pragma once

#include <memory>

#include "plim-host/Start/CommandLine.h"

namespace PlimMCP {
class AgentDoor;
}

namespace plim_host {

/// Everything that stands behind the doors of agents: how their calls are admitted, asked about, carried out and
/// written down.
class AgentServices {
 public:
  explicit AgentServices(const Launch& launch);
  /// Ends the shell commands that still run.
  ~AgentServices();

  /// The door of agents on this machine, which shell commands reach at that address.
  std::shared_ptr<PlimMCP::AgentDoor> localDoor(const std::string& token, const std::string& address);

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace plim_host
