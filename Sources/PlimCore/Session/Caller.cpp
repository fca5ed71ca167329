#include "PlimCore/Session/Caller.h"

namespace PlimCore {

const Base::Bound<AgentSession> AgentSession::current;
const Base::Bound<std::string> CallerName::current;

std::optional<AgentSession> AgentSession::of(std::optional<std::string> conv, std::optional<std::string> phone) {
  if (!conv || !phone) return std::nullopt;
  return AgentSession{std::move(*conv), std::move(*phone)};
}

}  // namespace PlimCore
