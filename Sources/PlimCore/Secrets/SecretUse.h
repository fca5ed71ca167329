#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Shared/SignInPlace.h"

namespace PlimCore {

/// For whom a secret is put in.
struct SecretUse {
  struct Person {
    bool operator==(const Person&) const = default;
  };
  struct Agent {
    std::optional<SignInPlace> at;  ///< where the value lands
    AgentDoor door;
    std::optional<std::string> client;
    bool leave;                           ///< the person approved that it goes where it is not kept for
    bool shows = true;                    ///< it can be read there; a password field shows nothing
    std::optional<std::string> app = {};  ///< that shows it, beside the site
    bool operator==(const Agent&) const = default;
  };

  std::variant<Person, Agent> value;

  static SecretUse person() { return {Person{}}; }
  static SecretUse agent(std::optional<SignInPlace> at, AgentDoor door, std::optional<std::string> client, bool leave) {
    return {Agent{std::move(at), door, std::move(client), leave}};
  }

  const Agent* agent() const { return std::get_if<Agent>(&value); }
  bool operator==(const SecretUse&) const = default;
};

/// An action with the values in place of its references.
struct Resolved {
  Action action;
  std::map<std::string, std::string> environment;  ///< for a shell command, whose text names these variables
  /// An agent puts something into a field that it is not to read there, nor any piece of it: the field hides it.
  bool conceals = false;

  bool operator==(const Resolved&) const = default;
};

/// A vault value that an action would put where it is not kept for.
struct VaultLeave {
  std::string name;
  std::vector<std::string> places;  ///< those it is kept for
  bool hidden = false;              ///< it is kept off limits to agents of that door

  bool operator==(const VaultLeave&) const = default;
};

}  // namespace PlimCore
