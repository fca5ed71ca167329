#pragma once

#include <functional>
#include <optional>
#include <string>
#include <variant>

#include "Base/JSON/Record.h"
#include "Base/Threads/Bound.h"

namespace PlimCore {

/// The door through which an agent came.
enum class AgentDoor {
  local,  ///< the tool server on loopback
  remote  ///< from another machine
};
constexpr auto textsOf(AgentDoor) {
  return Base::texts<AgentDoor>({{AgentDoor::local, "mcp"}, {AgentDoor::remote, "remote"}});
}

/// An agent's conversation and the phone that it goes on with, as the caller names them.
struct AgentSession {
  std::string conv;
  std::string phone;
  bool operator==(const AgentSession&) const = default;
};

/// Whether what an agent came in with still counts: a key, a sign-in. It says nothing about who the agent is, so all
/// are alike.
struct Standing {
  std::function<bool()> holds = {};  ///< missing for what always counts
  bool operator==(const Standing&) const { return true; }
};

/// Who asks for an action. An agent is settled once, when its call comes in, and everything that has to know on whose
/// behalf it works reads it here.
struct Actor {
  struct Human {
    std::string device;
    bool operator==(const Human&) const = default;
  };
  struct Agent {
    AgentDoor door;
    std::optional<std::string> client;             ///< the agent product's name
    std::string credential = {};                   ///< with which it came in; empty when nobody knows
    std::optional<std::string> conversation = {};  ///< as the agent names it
    std::optional<std::string> phone = {};         ///< the same
    std::optional<std::string> agent = {};         ///< for which its key was made
    std::string identity = {};                     ///< which agent it is; empty when nobody knows
    Standing standing = {};
    bool operator==(const Agent&) const = default;
  };

  std::variant<Human, Agent> value;

  static Actor human(std::string device) { return {Human{std::move(device)}}; }
  static Actor agent(AgentDoor door, std::optional<std::string> client = {}, std::string credential = {}) {
    return {Agent{.door = door, .client = std::move(client), .credential = credential, .identity = credential}};
  }

  /// Whoever makes the running call, for layers that nobody hands it to.
  static const Base::Bound<Actor> current;

  bool isAgent() const { return std::holds_alternative<Agent>(value); }
  /// Whether an agent makes the running call.
  static bool isAgentsCall() { return current.get() && current.get()->isAgent(); }
  std::optional<AgentDoor> door() const;
  std::optional<std::string> client() const;
  /// False for an agent whom the person has cut off since it came in.
  bool holds() const;
  /// Only a conversation with a phone is one.
  std::optional<AgentSession> session() const;
  /// Which agent it is: the one answer by which the screen, lanes, trails, kept commands and the history tell agents
  /// apart. The door settles it, and it stays the same when the host starts anew. Missing for people, and when nobody
  /// knows.
  std::optional<std::string> identity() const;
  /// As other agents and people are told of it.
  std::string name() const;
  /// For logs: "agent(mcp, Claude)".
  std::string description() const;

  /// Without its conversation: whoever the person answers.
  Actor asker() const;
  /// The door and the credential alone: whoever may read or stop a command that goes on.
  Actor party() const;

  bool operator==(const Actor&) const = default;
};

}  // namespace PlimCore
