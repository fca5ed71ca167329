#pragma once

#include <memory>
#include <string>

#include "PlimCore/Actions/Actor.h"
#include "plim-host/Loop/Event.h"

namespace PlimMCP {
class ToolDoor;
}

namespace plim_host {

struct AgentDesktop;
struct Ground;
struct HostRecords;
struct Launch;

/// Everything that stands behind the doors of agents: how their calls are admitted, asked about, carried out and
/// written down.
class AgentServices {
 public:
  /// What the host's loop has to know is posted.
  AgentServices(const Launch& launch, Post post);
  /// Ends the shell commands that still run.
  ~AgentServices();

  /// The door of agents on this machine, which shell commands reach at that address. It has no token yet.
  std::shared_ptr<PlimMCP::ToolDoor> localDoor(const std::string& address);
  /// That door takes this token from now on, and that one alone. It is not served yet.
  void letIn(PlimMCP::ToolDoor& localDoor, const std::string& token);
  /// The door of agents that come from elsewhere and sign in.
  std::shared_ptr<PlimMCP::ToolDoor> remoteDoor(const std::string& address);

  // For the host's other services.
  const Ground& ground() const;
  HostRecords& records();
  AgentDesktop& desktop();

  /// The live state of a host that begins, over these services.
  Host host();

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace plim_host
