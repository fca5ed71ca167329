#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Vault/RefusedSignIn.h"

namespace PlimFill {

/// Something about a kept item that the person should look at. It names items, never a value.
struct VaultFinding {
  /// The password was seen so often among those that leaked.
  struct Breached {
    int64_t count = 0;
    bool operator==(const Breached&) const = default;
  };
  /// Other items have the same password.
  struct Reused {
    std::vector<std::string> with;
    bool operator==(const Reused&) const = default;
  };
  struct Old {
    double since = 0;  ///< seconds since 1970
    bool operator==(const Old&) const = default;
  };
  /// Other items are for the same account at the same place.
  struct SameAccount {
    std::vector<std::string> with;
    bool operator==(const SameAccount&) const = default;
  };
  struct Weak {
    bool operator==(const Weak&) const = default;
  };
  /// Its site offers one-time codes, and none is kept.
  struct TwoFactor {
    bool operator==(const TwoFactor&) const = default;
  };

  std::variant<Breached, Reused, Old, PlimCore::RefusedSignIn, SameAccount, Weak, TwoFactor> value;
  bool operator==(const VaultFinding&) const = default;
};

}  // namespace PlimFill
