#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "PlimMCP/Handoff/HandoffCard.h"
#include "PlimMCP/Server/Caller.h"

namespace PlimMCP {

/// What the person's devices show when somebody wants to sign in, to have an agent key or to move a secret.
struct SignInCard {
  int64_t id = 0;
  std::string asker;
  std::string number;                     ///< the four digits that the browser shows; empty for all but sign-ins
  std::optional<AgentKeys::Reach> reach;  ///< of the agent key that is asked for
  std::optional<Handoff::Card> handoff;   ///< the secret to move
  std::optional<double> life;             ///< seconds that devices show it
  std::optional<PlimCore::AgentSession> session;
  bool isQuiet = false;  ///< it wakes no phone: the person has just said no to one like it, or strangers come in crowds
  bool takesNumber = false;  ///< the person types the number that their browser shows

  bool operator==(const SignInCard&) const = default;
};

}  // namespace PlimMCP
