#pragma once

#include <optional>
#include <string>

#include "PlimMCP/HandoffDoor/Handoffs.h"

/// What the routes of hand-offs do, for the files of this folder.
namespace PlimMCP::Handoff {

using Session = std::optional<PlimCore::AgentSession>;

/// Gives a program a key after the person has approved; `within` is its own one, when it has one.
HTTPResponse giveKey(const JSON::Object& body, Handoffs& handoffs, const std::optional<HandoffKey>& within,
                     const Session& session);

/// Checks a move before the person hears of it.
HTTPResponse move(const JSON::Object& body, const HandoffKey& by, Handoffs& handoffs, const Session& session);

/// A move that passed its checks.
struct Asked {
  Request request;
  HandoffKey by;
  Session session;
  std::string from;                            ///< the source, for the log
  bool hold = false;                           ///< the asker comes back for the answer
  std::vector<std::string> keptFor = {};       ///< the places that the value would leave
  std::optional<std::string> approvedBy = {};  ///< the key of the paired device on which the person said yes
};
/// Asks the person, or finds the ask that is open already.
HTTPResponse askMove(const Asked& asked, Handoffs& handoffs);

/// Moves the secret after the person has approved, and gives the answer for the asker.
HTTPResponse carryOut(const Asked& asked, const Handoffs& handoffs);

/// GET and DELETE on an ask, and GET /handoff/features.
HTTPResponse heldAsk(const HTTPRequest& request, const HandoffKey& by, Handoffs& handoffs);

// Answers of several steps.

/// The body that says where something was written.
JSON::Object moved(const Address& address);
JSON::Object moved(const Place::Vault& place);
HTTPResponse notForGroup(const HandoffKey& key, const std::string& group);
HTTPResponse isKept(const Address& address);
/// The person cut the key off while they were asked.
HTTPResponse wasCut();

}  // namespace PlimMCP::Handoff
