#pragma once

#include <optional>
#include <string>
#include <variant>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// The door through which an agent came.
enum class AgentDoor {
  local,  ///< the tool server on loopback
  remote  ///< from another machine
};
constexpr auto textsOf(AgentDoor) {
  return Base::texts<AgentDoor>({{AgentDoor::local, "mcp"}, {AgentDoor::remote, "remote"}});
}

/// Who asks for an action.
struct Actor {
  struct Human {
    std::string device;
    bool operator==(const Human&) const = default;
  };
  struct Agent {
    AgentDoor door;
    std::optional<std::string> client;
    bool operator==(const Agent&) const = default;
  };

  std::variant<Human, Agent> value;

  static Actor human(std::string device) { return {Human{std::move(device)}}; }
  static Actor agent(AgentDoor door, std::optional<std::string> client = {}) {
    return {Agent{door, std::move(client)}};
  }

  bool isAgent() const { return std::holds_alternative<Agent>(value); }
  std::optional<AgentDoor> door() const;
  std::optional<std::string> client() const;
  /// The actor without its client name.
  Actor party() const;

  bool operator==(const Actor&) const = default;
};

}  // namespace PlimCore
