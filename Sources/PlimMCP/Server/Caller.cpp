#include "PlimMCP/Server/Caller.h"

#include "Base/Text/Coding.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {

PlimCore::Actor Caller::actor(PlimCore::AgentDoor door) const {
  return {PlimCore::Actor::Agent{.door = door,
                                 .client = client,
                                 .credential = credential,
                                 .conversation = conversation,
                                 .phone = phone,
                                 .agent = agent,
                                 .identity = identity,
                                 .standing = {holds}}};
}

void Caller::settle(const std::optional<std::string>& inSession) {
  if (!identity.empty()) return;
  constexpr size_t enough = 24;  // hex digits; the session itself is nobody else's business
  const std::string which = inSession ? "session\n" + *inSession : "client\n" + client.value_or("");
  identity = Base::hex(System::sha256(credential + "\n" + conversation.value_or("") + "\n" + which)).substr(0, enough);
}

namespace AgentKeys {

BASE_FIELDS(Reach) {
  field("collections", it.collections);
  field("items", it.items);
  field("names", it.names);
}

}  // namespace AgentKeys

}  // namespace PlimMCP
