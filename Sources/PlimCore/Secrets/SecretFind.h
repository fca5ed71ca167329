#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/Text/Pattern.h"
#include "PlimCore/Secrets/SecretWhy.h"

namespace PlimCore {

/// A secret in a text.
struct SecretFind {
  Base::Range range;
  SecretWhy why = SecretWhy::key;
  /// The secret itself, where the text has it escaped, encoded or broken over lines.
  std::optional<std::string> value = {};
};
using SecretFinds = std::vector<SecretFind>;

}  // namespace PlimCore
