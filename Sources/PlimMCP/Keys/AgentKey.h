#pragma once

#include <functional>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimMCP/Server/Caller.h"
#include "PlimMCP/VaultInput/VaultInputGrant.h"

namespace PlimMCP::AgentKeys {

enum class Role {
  names,  ///< to see the names of all that agents may use
  use
};
constexpr auto textsOf(Role) { return Base::texts<Role>({{Role::names, "names"}, {Role::use, "use"}}); }

/// What a role is over.
enum class Over { shelf, item, everything };
constexpr auto textsOf(Over) {
  return Base::texts<Over>({{Over::shelf, "shelf"}, {Over::item, "item"}, {Over::everything, "everything"}});
}

/// One row of what a key may do, as it is stored.
struct StoredRow {
  Role role = Role::use;
  Over kind = Over::everything;
  std::optional<std::string> name;  ///< of the shelf or item
  bool operator==(const StoredRow&) const = default;
};
BASE_JSON(StoredRow);

/// One change of a reach.
struct Step {
  Role role;
  Over over;
  std::string name;
  bool on;

  static Step shelf(std::string name, bool on) { return {Role::use, Over::shelf, std::move(name), on}; }
  static Step item(std::string name, bool on) { return {Role::use, Over::item, std::move(name), on}; }
  static Step names(bool on) { return {Role::names, Over::everything, {}, on}; }
};

/// The long-lived credential of one agent. Its secret is kept nowhere.
struct Key {
  std::string id;
  std::string agent;  ///< whom it was made for
  Reach reach;
  std::vector<StoredRow> rows;                    ///< the same as the reach
  bool reachWon = false;                          ///< what was stored as rows differed from the reach, and was replaced
  std::vector<VaultInputGrant> vaultInput;        ///< the secrets that it may ask the person for
  std::optional<std::string> vaultInputRevision;  ///< a UUID, another one after each change of that or of the reach
  double made = 0;                                ///< since 1970
  std::string hash;                               ///< SHA-256 of the secret, in lower-case hexadecimal
  std::optional<std::string> pair;                ///< the machine of the person that has it
  std::optional<std::string> approvedBy = {};     ///< the key of the paired device on which the person said yes

  /// The same key with another reach.
  Key reaching(const Reach& reach) const;
  /// The same key with other vault-input grants.
  Key settingVaultInput(std::vector<VaultInputGrant> grants) const;
  bool operator==(const Key&) const = default;
};
BASE_JSON(Key);

std::vector<StoredRow> rowsOf(const Reach& reach);

/// Tells the log, once for each key in the life of the process, that its rows were replaced.
void sayReachWon(const std::vector<Key>& keys, const std::function<void(const std::string&)>& log);

}  // namespace PlimMCP::AgentKeys
