#include "PlimMCP/Server/Caller.h"

namespace PlimMCP::AgentKeys {

BASE_FIELDS(Reach) {
  field("collections", it.collections);
  field("items", it.items);
  field("names", it.names);
}

}  // namespace PlimMCP::AgentKeys
