#include "PlimHost/Approval/ApprovalQueueSettings.h"

namespace plim_host {

BASE_FIELDS(ApprovalQueueSettings) {
  field("number", it.number);
  field("key", it.key);
  field("human", it.human);
  field("url", it.url);
  field("language", it.language);
}

}  // namespace plim_host
