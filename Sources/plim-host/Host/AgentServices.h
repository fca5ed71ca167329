#pragma once

#include <memory>

#include "PlimCore/Admission/Actor.h"
#include "plim-host/Host/Event.h"
#include "plim-host/Start/CommandLine.h"

namespace PlimMCP {
class AgentDoor;
}

namespace plim_host {

class ReviewComments;

/// Everything that stands behind the doors of agents: how their calls are admitted, asked about, carried out and
/// written down.
class AgentServices {
 public:
  /// What the host's loop has to know is posted.
  AgentServices(const Launch& launch, Post post);
  /// Ends the shell commands that still run.
  ~AgentServices();

  /// The door of agents on this machine, which shell commands reach at that address.
  std::shared_ptr<PlimMCP::AgentDoor> localDoor(const std::string& token, const std::string& address);
  /// The door of agents that come from elsewhere and sign in.
  std::shared_ptr<PlimMCP::AgentDoor> remoteDoor(const std::string& address);

  /// Takes in what the person writes in reviews.
  const ReviewComments& reviewComments() const;

  /// The live state of a host that begins, over these services.
  Host host();

 private:
  std::shared_ptr<PlimMCP::AgentDoor> door(PlimCore::AgentDoor which, const std::string& address);
  void admitPasses(PlimMCP::AgentDoor& door, PlimCore::AgentDoor which);

  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace plim_host
