#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"

/// What devices are told of the agents.
namespace PlimProtocol {

/// An agent just did something.
struct AgentActed {
  std::string client;  ///< the agent's name, else its door: "mcp", or "remote" for agents from elsewhere
  std::string action;  ///< the kind of the action
  std::optional<std::string> summary;
  bool operator==(const AgentActed&) const = default;
};
BASE_JSON(AgentActed);

/// The person's stop switch for all agents. From a device: the state that the person asks for.
struct AgentsStopped {
  bool stopped = false;
  bool operator==(const AgentsStopped&) const = default;
};
BASE_JSON(AgentsStopped);

/// The door for agents from elsewhere.
struct RemoteDoor {
  bool open = false;
  int64_t signIns = 0;  ///< standing sign-ins
  bool active = false;  ///< a call came a moment ago
  std::optional<std::string> client;
  bool operator==(const RemoteDoor&) const = default;
};
BASE_JSON(RemoteDoor);

}  // namespace PlimProtocol
