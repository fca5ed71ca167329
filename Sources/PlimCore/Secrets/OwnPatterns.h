#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"
#include "PlimCore/Secrets/SecretFind.h"
#include "PlimCore/Secrets/SecretRules.h"

namespace PlimCore {

struct BadPattern : std::invalid_argument {
  explicit BadPattern(const SecretPattern& pattern);
};

/// Why a pattern cannot be used; nothing when it can.
std::optional<BadPattern> problem(const SecretPattern& pattern);

/// The person's own patterns. Any number of threads may search.
class OwnPatterns {
 public:
  /// Throws BadPattern.
  explicit OwnPatterns(const std::vector<SecretPattern>& patterns);

  bool isEmpty() const { return patterns_.empty(); }
  /// What a pattern gives up on counts as found, line or text.
  void find(std::string_view text, SecretFinds& into) const;

 private:
  struct Each {
    Base::Pattern pattern;
    std::string needs;         ///< every match holds it; empty when nothing is known
    bool staysInLine = false;  ///< a line can be searched without those around it
  };
  std::vector<Each> patterns_;
};

}  // namespace PlimCore
