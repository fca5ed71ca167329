#include "PlimProtocol/Messages/AgentNotices.h"

namespace PlimProtocol {

BASE_FIELDS(AgentActed) {
  field("client", it.client);
  field("action", it.action);
  field("summary", it.summary);
}

BASE_FIELDS(AgentsStopped) { field("stopped", it.stopped); }

BASE_FIELDS(RemoteDoor) {
  field("open", it.open);
  field("signIns", it.signIns);
  field("active", it.active);
  field("client", it.client);
}

}  // namespace PlimProtocol
