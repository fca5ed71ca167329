#pragma once

#include <string_view>

#include "PlimCore/Secrets/SecretWhy.h"

namespace PlimCore {

/// How sure it is that a text is a secret wherever it stands. An agent sees none of them. Only what is surer than its
/// place is looked for elsewhere, and covered where the person reads what an agent wants to do.
enum class SecretSure {
  place,  ///< it stands where secrets stand; the same text may be an ordinary word elsewhere
  form,   ///< its form proves a key
  kept    ///< the vault keeps it
};

/// What hides a value. Of those that find the same one the last counts.
enum class FoundBy {
  known,   ///< it was hidden before, which says nothing of the rules
  strict,  ///< a rule that only the level "strict" has
  rule
};

SecretSure surenessOf(SecretWhy why, std::string_view value);

}  // namespace PlimCore
