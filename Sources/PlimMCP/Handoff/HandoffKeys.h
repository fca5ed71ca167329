#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimMCP/Keys/CredentialBook.h"

namespace PlimMCP {

/// The credential of a program that the person lets hand secrets into some groups of the keychain.
struct HandoffKey {
  std::string id;
  std::string label;                           ///< the program, as the person approved it
  std::vector<std::string> groups;             ///< into which it may write
  double made = 0;                             ///< since 1970
  std::string hash;                            ///< SHA-256 of the secret, in lower-case hexadecimal
  std::optional<std::string> approvedBy = {};  ///< the key of the paired device on which the person said yes

  /// How the person and the vault read about it.
  std::string who() const { return label + " (handoff key " + id + ")"; }
  bool operator==(const HandoffKey&) const = default;
};
BASE_JSON(HandoffKey);

using HandoffKeyStore = RecordStore<HandoffKey>;

/// The book of hand-off keys.
class HandoffKeys : public CredentialBook<HandoffKey, HandoffKeyStore> {
 public:
  using Key = HandoffKey;
  /// A new key that is stored nowhere yet.
  struct Material {
    Key record;
    std::string value;  ///< the secret, which is kept nowhere
  };

  using CredentialBook::CredentialBook;

  Material prepare(const std::string& label, const std::vector<std::string>& groups) const;
  /// False when it could not be stored.
  bool add(const Key& record) const;
  bool any() const { return !all().empty(); }
};

}  // namespace PlimMCP
