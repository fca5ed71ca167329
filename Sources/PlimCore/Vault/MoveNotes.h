#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {

/// An item that a move left behind in a place, where the vault does not lie now.
struct LeftItem {
  std::vector<std::string> digests;  ///< of the item as it may have been left
  bool removed = false;              ///< the person removed it since, where the vault lay
  std::optional<bool> again = {};    ///< it was gone there before the move, which the person was not told yet
  bool operator==(const LeftItem&) const = default;
};
BASE_JSON(LeftItem);

/// What moves of the vault left in its places: the next move knows by it which items are old copies. Digests tell a
/// short value to whoever has them, so they lie where the values do. Any thread may call.
class MoveNotes {
 public:
  using Left = std::map<std::string, LeftItem>;  ///< by the items' names

  virtual ~MoveNotes() = default;

  virtual std::string digest(const StoredItem& item) const = 0;
  virtual std::map<std::string, Left> load() = 0;  ///< by the places' ids
  virtual void save(const std::map<std::string, Left>& places) = 0;
};

}  // namespace PlimCore
