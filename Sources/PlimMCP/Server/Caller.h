#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Actions/Actor.h"

namespace PlimMCP {

class ShelfRoles;

namespace AgentKeys {

/// What an agent key may reach in the vault.
struct Reach {
  std::vector<std::string> collections;
  std::vector<std::string> items;
  bool names = false;  ///< it may see the names of all that agents may use

  bool operator==(const Reach&) const = default;
};
BASE_JSON(Reach);

}  // namespace AgentKeys

/// Who made a request, as the door found out.
struct Caller {
  enum class Way { tokenFile, signIn, agentKey };

  std::string credential;
  std::string subject;
  Way way = Way::tokenFile;
  std::optional<std::string> client;  ///< the agent product's name
  std::optional<std::string> agent;   ///< the agent that the key was made for
  std::optional<std::string> keyID;
  std::optional<std::string> keyBinding;    ///< the key's hash when it was shown
  std::optional<std::string> session;       ///< of the protocol: what the client got when it introduced itself
  pid_t process = 0;                        ///< of this machine that calls; 0 where nobody can tell
  std::optional<std::string> conversation;  ///< as the agent names it
  std::optional<std::string> phone;         ///< the same
  std::optional<std::string> base;          ///< the address under which the caller reached the door
  std::shared_ptr<const ShelfRoles> roles;  ///< missing for callers without limits in the vault

  std::function<bool()> holds = {};  ///< whether its credential is still good; missing for one that always is
  bool inCommand = false;            ///< it is a program that the agent runs in a shell command
  std::string identity = {};         ///< which agent it is, once that is settled: see PlimCore::Actor::identity

  /// Settles which agent calls, once for all that the call does: by its credential, its conversation and what its
  /// sessions tell of it, or the name that its calls carry where it has none. The programs in a shell command stay the
  /// agent that runs it.
  void settle(const std::optional<std::string>& inSession);

  /// The caller as the one who acts, at that door.
  PlimCore::Actor actor(PlimCore::AgentDoor door) const;

  /// Whoever can read the host's token file.
  static Caller tokenFile() { return {.credential = "token file", .subject = "caller"}; }
};

constexpr auto textsOf(Caller::Way) {
  return Base::texts<Caller::Way>(
      {{Caller::Way::tokenFile, "token-file"}, {Caller::Way::signIn, "sign-in"}, {Caller::Way::agentKey, "agent-key"}});
}

}  // namespace PlimMCP
