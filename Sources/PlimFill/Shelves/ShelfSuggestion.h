#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {
class PublicSuffixes;
}

namespace PlimCore {
struct FillPolicy;
}

namespace PlimFill {

/// Collections that items without one could make up.
struct ShelfSuggestion {
  enum class Why {
    sameStart,    ///< the first word of their names
    sameAccount,  ///< at the same place
    sameSite
  };
  struct Group {
    std::string name;
    std::vector<std::string> items;  ///< by name, in order
    std::set<Why> why;
    bool operator==(const Group&) const = default;
  };

  std::vector<Group> groups;        ///< the largest first
  std::vector<std::string> unsure;  ///< what goes with nothing else
  bool operator==(const ShelfSuggestion&) const = default;

  static ShelfSuggestion of(const std::vector<PlimCore::KeptSecret>& items, const PlimCore::PublicSuffixes& suffixes);
  /// The same once enough items have no collection, and only when there is a group to offer.
  static std::optional<ShelfSuggestion> offer(const std::vector<PlimCore::KeptSecret>& items,
                                              const PlimCore::FillPolicy& policy,
                                              const PlimCore::PublicSuffixes& suffixes);
  /// The first word that most of the names have.
  static std::string commonWord(const std::vector<std::string>& names);
};

}  // namespace PlimFill
