#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Time/Date.h"
#include "PlimCore/Vault/VaultItem.h"
#include "PlimWords/Phrase.h"

/// What a vault is made of that several devices share. The vault server keeps a VaultState and sees sealed bytes alone.
namespace PlimVault {

/// A device's public keys: points on the curve P-256, 65 bytes each.
struct DeviceKey {
  Base::Data signing;
  Base::Data sealing;
  auto operator<=>(const DeviceKey&) const = default;
};
BASE_JSON(DeviceKey);

/// The key of all entries of one epoch, 32 bytes.
struct VaultKey {
  std::string raw;
  bool operator==(const VaultKey&) const = default;
};

struct VaultMember {
  DeviceKey key;
  std::string name;
  Base::Data wrapped;  ///< the vault key, sealed for this member alone
  bool operator==(const VaultMember&) const = default;
};
BASE_JSON(VaultMember);

/// The devices that may read the vault, in the order in which they were added.
struct VaultMembers {
  static constexpr size_t maxMembers = 16;  ///< with the one that stands for the recovery code

  std::string vault;    ///< the vault's id, the same for its whole life
  int64_t version = 0;  ///< of this list: one more than that of the list it replaced
  int64_t epoch = 0;    ///< one more with each new vault key
  std::vector<VaultMember> members;
  DeviceKey signer;
  Base::Data signature;  ///< the signer's, of `signedBytes`

  const VaultMember* member(const DeviceKey& key) const;
  std::string signedBytes() const;
  bool operator==(const VaultMembers&) const = default;
};
BASE_JSON(VaultMembers);

struct SealedEntry {
  std::string id;     ///< stays the same as long as the entry lives
  int64_t epoch = 0;  ///< of the vault key that opens the box
  Base::Data box;     ///< a VaultEntry as JSON
  bool operator==(const SealedEntry&) const = default;
};
BASE_JSON(SealedEntry);

struct VaultState {
  int64_t version = 0;  ///< as the server counts; the server's alone to change
  VaultMembers members;
  std::vector<SealedEntry> entries;
  bool operator==(const VaultState&) const = default;
};
BASE_JSON(VaultState);

/// What an entry held, and since when, as the server counts. One without content stands for what nobody noted.
struct VaultWriting {
  int64_t count = 0;                     ///< 0 where that is not known
  std::string content;                   ///< a digest
  std::optional<std::string> mark = {};  ///< another one for each write; missing where an older build wrote
  bool operator==(const VaultWriting&) const = default;
};
BASE_JSON(VaultWriting);

/// An entry once opened.
struct VaultEntry {
  PlimCore::VaultItem item;
  std::string value;  ///< as stored: bare, or a VaultValue in its stored form
  Base::Date kept;
  /// What it holds and what it came from, the newest first. An older build leaves this standing when it writes.
  std::optional<std::vector<VaultWriting>> writings = {};
  /// The marks of the last writes whose entries were removed since, without their contents.
  std::optional<std::vector<VaultWriting>> gone = {};

  const std::string& name() const { return item.name; }
  /// Whatever was written when.
  bool operator==(const VaultEntry& other) const {
    return item == other.item && value == other.value && kept == other.kept;
  }
};
BASE_JSON(VaultEntry);
/// The form of the JSON in a sealed box.
constexpr Base::JSONForm inBox{Base::JSONForm::Dates::since1970};

/// What a device already trusts when it checks a new list of members.
struct VaultAnchor {
  /// The last list that it trusted.
  struct Seen {
    VaultMembers members;
    bool operator==(const Seen&) const = default;
  };
  /// It has just joined: the member that added it, and the vault's id that it was told.
  struct AddedBy {
    DeviceKey key;
    std::string vault;
    bool operator==(const AddedBy&) const = default;
  };
  std::variant<Seen, AddedBy> value;
  bool operator==(const VaultAnchor&) const = default;
};

/// Why the rules of the shared vault refuse.
struct VaultRefusal : PlimWords::SpokenError {
  enum class Kind { rollback, cannotDrop, badSignature, notAMember, otherVault, cannotOpen, tooManyMembers };
  enum class Undroppable { thisDevice, recovery, lastDevice };
  struct Versions {
    int64_t seen = 0;  ///< that of the trusted list
    int64_t got = 0;   ///< that of the offered one
    bool operator==(const Versions&) const = default;
  };

  explicit VaultRefusal(Kind kind);
  explicit VaultRefusal(Versions rollback);
  explicit VaultRefusal(Undroppable cannotDrop);

  Kind kind;
  std::variant<std::monostate, Versions, Undroppable> about;
  bool operator==(const VaultRefusal& other) const { return kind == other.kind && about == other.about; }
};

}  // namespace PlimVault
