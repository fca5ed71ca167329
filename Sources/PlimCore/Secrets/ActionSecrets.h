#pragma once

#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Secrets/SecretRef.h"

namespace PlimCore {

/// The secret references in the action's texts, in order.
std::vector<SecretRef> secretRefs(const Action& action);
inline bool carriesSecret(const Action& action) { return !secretRefs(action).empty(); }

/// The action puts vault items in by their names, so that it matters where it lands.
bool namesKept(const Action& action);

}  // namespace PlimCore
