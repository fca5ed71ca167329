#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"
#include "PlimFill/Import/ImportRead.h"

namespace PlimCore {
class PublicSuffixes;
}

namespace PlimCore {
struct FillPolicy;
}

namespace PlimFill {

/// What taking an import in would do, entry by entry. Nothing is written until it is kept; until then the person may
/// change what is taken, replaced and how it is named.
struct ImportPlan {
  /// What becomes of an entry.
  struct Kept {  ///< the vault has it; a new place or a seed of codes is added
    std::string name;
    bool operator==(const Kept&) const = default;
  };
  struct Differs {  ///< the vault has the login with another password
    std::string name;
    bool operator==(const Differs&) const = default;
  };
  struct Refused {
    PlimCore::TypedItem::Refusal why;
    bool operator==(const Refused&) const = default;
  };
  struct Repeated {  ///< another row of that id has it all
    int id = 0;
    bool operator==(const Repeated&) const = default;
  };
  struct New {
    bool operator==(const New&) const = default;
  };
  using Fate = std::variant<Kept, Differs, Refused, Repeated, New>;

  struct Row {
    int id = 0;
    ImportedEntry entry;
    std::string name;  ///< of the vault item
    PlimCore::VaultKind kind;
    std::vector<PlimCore::TypedItem::Place> places;
    std::vector<std::string> dropped;  ///< sites that are none, or too many
    enum class Code {
      taken,       ///< or there is none
      unreadable,  ///< it stays out
      another      ///< the vault has another one for the login, which stays
    };
    Code code = Code::taken;
    Fate fate;
    bool take = true;
    bool replace = false;  ///< a kept password that differs

    /// What goes under the name: a note's text, else the password.
    const std::string& secret() const { return kind.isNote() ? entry.note : entry.password; }
    /// The row as if the person had typed it.
    PlimCore::TypedItem typed() const;
    bool operator==(const Row&) const = default;
  };
  struct PasskeyRow {
    int id = 0;
    ImportedPasskey imported;
    std::string name;
    std::optional<std::string> held;  ///< the item that has this very passkey
    bool take = true;
    bool operator==(const PasskeyRow&) const = default;
  };

  std::vector<Row> rows;
  std::vector<ImportRead::Skip> skipped;
  int64_t room = 0;  ///< how many more items the vault can hold
  std::vector<PasskeyRow> passkeys;
  decltype(ImportRead::source) source;
  std::vector<std::string> columns = {};  ///< that stay out
  bool operator==(const ImportPlan&) const = default;

  /// `values` are the kept ones by their names.
  static ImportPlan of(const ImportRead& read, const std::vector<PlimCore::KeptSecret>& kept,
                       const std::map<std::string, std::string>& values, const PlimCore::FillPolicy& policy,
                       const PlimCore::PublicSuffixes& suffixes);
  static ImportPlan of(const ImportRead& read, PlimCore::SecretStore& store, const PlimCore::FillPolicy& policy);

  struct Outcome {
    struct RefusedRow {
      int id = 0;
      std::string name;
      PlimCore::TypedItem::Refusal why;
      bool operator==(const RefusedRow&) const = default;
    };
    int added = 0, changed = 0;
    std::vector<RefusedRow> refused;
    bool operator==(const Outcome&) const = default;
  };
  /// The vault cannot hold all that; the phrase tells the person.
  struct NoRoom : std::runtime_error {
    explicit NoRoom(int64_t max);
    PlimWords::Phrase phrase;
  };
  /// Writes all that is taken in one step, new items for those agents, at that time in seconds since 1970. Throws
  /// NoRoom or the store's errors.
  Outcome keep(PlimCore::SecretStore& store, PlimCore::VaultAgents agents, const PlimCore::FillPolicy& policy,
               double at) const;
  /// What keeping it would do now. Throws the store's errors.
  Outcome preview(PlimCore::SecretStore& store, const PlimCore::FillPolicy& policy) const;
};

}  // namespace PlimFill
