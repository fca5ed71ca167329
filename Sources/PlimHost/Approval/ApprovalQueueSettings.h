#pragma once

#include <string>

#include "Base/JSON/Record.h"
#include "PlimCore/Shared/BearerKey.h"
#include "PlimWords/Phrase.h"

namespace plim_host {

/// The content of approval-queue.json. Without that file the queue is off.
struct ApprovalQueueSettings {
  std::string number;  ///< by which the service knows this host
  PlimCore::BearerKey key;
  std::string human;  ///< the number of the person
  std::string url;
  std::optional<PlimWords::Lang> language = {};  ///< of the person; Korean without it

  bool operator==(const ApprovalQueueSettings&) const = default;
};
BASE_JSON(ApprovalQueueSettings);

}  // namespace plim_host
