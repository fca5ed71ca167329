#pragma once

#include "PlimCore/Shared/Errors.h"

namespace PlimCore {

/// The agent's client wants the call no more, or plim ends; the action was under way.
struct CallTakenBack : AgentError {
  CallTakenBack() : AgentError("this call was taken back while it was under way; a part of it may have been done") {}
};

}  // namespace PlimCore
