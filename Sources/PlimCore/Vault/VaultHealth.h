#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Vault/RefusedSignIn.h"

/// What a check of the vault's passwords found. Items go by name; no password or digest is in it.
namespace PlimCore {

/// Items that have something in common, in order. Each of them is told so, and all share one list: it may be long.
class ItemNames {
 public:
  ItemNames(std::vector<std::string> names)
      : names_(std::make_shared<const std::vector<std::string>>(std::move(names))) {}

  const std::vector<std::string>& all() const { return *names_; }
  /// Those that are told to one of them.
  std::vector<std::string> besides(const std::string& own) const {
    std::vector<std::string> others = *names_;
    std::erase(others, own);
    return others;
  }
  bool operator==(const ItemNames& other) const { return names_ == other.names_ || *names_ == *other.names_; }

 private:
  std::shared_ptr<const std::vector<std::string>> names_;
};

/// One thing that the person should mend.
struct VaultFinding {
  struct Breached {
    int64_t count = 0;  ///< of times that the password was seen in breaches
    bool operator==(const Breached&) const = default;
  };
  struct Reused {
    ItemNames items;  ///< with the same password, but for those of the same account
    bool operator==(const Reused&) const = default;
  };
  struct Old {
    double since = 0;  ///< seconds since 1970
    bool operator==(const Old&) const = default;
  };
  struct SameAccount {
    ItemNames items;  ///< for the same account at the same place
    bool operator==(const SameAccount&) const = default;
  };
  struct Weak {
    bool operator==(const Weak&) const = default;
  };
  /// The site offers one-time codes, and the item keeps no seed.
  struct TwoFactor {
    bool operator==(const TwoFactor&) const = default;
  };

  std::variant<Breached, Reused, Old, RefusedSignIn, SameAccount, Weak, TwoFactor> value;

  template <class Case>
  const Case* as() const {
    return std::get_if<Case>(&value);
  }
  bool operator==(const VaultFinding&) const = default;
};

struct VaultHealthItem {
  std::string name;
  std::vector<VaultFinding> findings;
  bool operator==(const VaultHealthItem&) const = default;
};

struct VaultHealthReport {
  std::vector<VaultHealthItem> items;         ///< the most serious first
  std::optional<std::string> breachesMissed;  ///< why breaches could not be looked up
  bool operator==(const VaultHealthReport&) const = default;
};

/// Whoever has the report of the last check.
class VaultHealthSource {
 public:
  virtual ~VaultHealthSource() = default;
  /// Missing before the first.
  virtual std::optional<VaultHealthReport> lastHealth() const = 0;
};

}  // namespace PlimCore
