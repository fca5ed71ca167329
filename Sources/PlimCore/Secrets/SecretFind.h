#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"
#include "PlimCore/Secrets/SecretSure.h"
#include "PlimCore/Secrets/SecretWhy.h"

namespace PlimCore {

/// A secret in a text.
struct SecretFind {
  Base::Range range;
  SecretWhy why = SecretWhy::key;
  /// The secret itself, where the text has it escaped, encoded or broken over lines.
  std::optional<std::string> value = {};
  SecretSure sure = SecretSure::place;
  /// Only looks like a value that an agent put in there. None of these may be told from the others.
  bool isAlike = false;
  FoundBy by = FoundBy::rule;

  std::string_view in(std::string_view text) const { return value ? std::string_view(*value) : range.of(text); }
};
using SecretFinds = std::vector<SecretFind>;

}  // namespace PlimCore
