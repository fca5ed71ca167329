#include "PlimMCP/Server/Caller.h"

namespace PlimMCP {

PlimCore::Actor Caller::actor(PlimCore::AgentDoor door) const {
  return {PlimCore::Actor::Agent{.door = door,
                                 .client = client,
                                 .credential = credential,
                                 .conversation = conversation,
                                 .phone = phone,
                                 .agent = agent,
                                 .standing = {holds}}};
}

namespace AgentKeys {

BASE_FIELDS(Reach) {
  field("collections", it.collections);
  field("items", it.items);
  field("names", it.names);
}

}  // namespace AgentKeys

}  // namespace PlimMCP
