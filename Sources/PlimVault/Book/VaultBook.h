#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Base/Time/Date.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimVault/Book/VaultJoins.h"
#include "PlimVault/Book/VaultSealer.h"

namespace PlimVault {

/// A vault as one of its members sees it while it works on it.
struct OpenedVault {
  VaultState state;
  VaultKey key;
  std::vector<VaultEntry> entries;  ///< those of the state, in its order
};

/// The rules of the shared vault: whom to trust, and what the vault looks like after a change. They store nothing and
/// ask nobody; whoever changes a vault writes the next state to the server, which takes it only as long as nobody else
/// wrote. What they refuse throws VaultRefusal, and the sealer's own errors pass.
namespace VaultBook {

// Trust.

/// Refuses a list of members that did not come about rightly from what this device trusts, or that lacks `me`.
void trust(const VaultMembers& list, const VaultAnchor& anchor, const DeviceKey& me, const VaultSealer& sealer);
/// The same for a device that missed lists in between. `history` may hold any lists of the vault, in any order.
void catchUp(const VaultMembers& latest, const VaultMembers& seen, const std::vector<VaultMembers>& history,
             const DeviceKey& me, const VaultSealer& sealer);
/// Whether devices that mean well made the latest list of the one seen, as far as `history` shows how. If not, a device
/// that is out may have had a hand in it.
bool isPlain(const VaultMembers& latest, const VaultMembers& seen, const std::vector<VaultMembers>& history,
             const VaultSealer& sealer);
/// Whether the members have rightly left this device out since it saw them.
bool isLeftOut(const VaultMembers& latest, const VaultMembers& seen, const std::vector<VaultMembers>& history,
               const VaultSealer& sealer);
/// The same as `trust` for who holds the recovery code alone: `current` has to come about from the last list that the
/// recovery member signed.
void trustRecovered(const VaultMembers& current, const std::vector<VaultMembers>& history, const VaultSealer& recovery);

// Entries. An entry that does not open makes the whole vault unreadable: nothing is written over it.

/// The vault key as the list has it for the sealer's member.
VaultKey key(const VaultMembers& list, const VaultSealer& sealer);
OpenedVault open(VaultState state, VaultKey key, const VaultSealer& sealer);

/// Null when no entry has that name.
const VaultEntry* named(const OpenedVault& vault, std::string_view name);

/// A short digest of a box, or of what is in one, whenever it was written.
std::string digestOf(std::string_view bytes);
std::string digestOf(const VaultEntry& entry);

/// What the entry holds and what it came from, the newest first, as far as its box tells.
std::vector<VaultWriting> lineOf(const VaultEntry& entry);
/// Whether the entry came from the other one by changes.
bool isLater(const VaultEntry& entry, const VaultEntry& than);

/// The writes of which the entries tell, without their contents.
std::vector<VaultWriting> marksOf(const OpenedVault& vault);

/// As many of them as an entry tells of, the newest first.
std::vector<VaultWriting> newest(std::vector<VaultWriting> writes);

/// The entry in the place of `before`, as the next state of the vault has it. That one is of the same vault, or of what
/// it was before the server went back. What a newer build noted there stays.
SealedEntry sealed(const SealedEntry& before, const OpenedVault& from, VaultEntry entry, const OpenedVault& vault,
                   const VaultSealer& sealer);

/// Notes in an entry that the vault is written, for a change that leaves none otherwise, and what the writes of removed
/// entries left: by what was written when, a device that looks later knows that the server went back meanwhile.
void note(VaultState& next, const OpenedVault& vault, const VaultSealer& sealer, std::vector<VaultWriting> gone = {});

/// The first entries of a vault that was empty, which tell of the writes before: nothing else is left of those.
VaultState noteFirst(VaultState next, const OpenedVault& empty, std::vector<VaultWriting> before,
                     const VaultSealer& sealer);

/// An item of the same name is replaced.
VaultState keep(const OpenedVault& vault, const std::vector<PlimCore::StoredItem>& items, Base::Date at,
                const VaultSealer& sealer);
/// Throws SecretUnknown when no entry has the item's name.
VaultState describe(const OpenedVault& vault, const PlimCore::VaultItem& item, const VaultSealer& sealer);
/// Throws SecretUnknown when no entry has the old name, SecretNameTaken when one has the new.
VaultState rename(const OpenedVault& vault, const std::string& old, const PlimCore::VaultItem& item,
                  const VaultSealer& sealer);
VaultState remove(const OpenedVault& vault, const std::string& name, const VaultSealer& sealer);

// Members. One of them is no device: its keys come from the recovery code, and the vault's id from its keys.

inline constexpr std::string_view recoveryName = "복구 코드";
std::string vaultID(const DeviceKey& recovery);
inline bool isRecovery(const VaultMember& member, const VaultMembers& list) {
  return vaultID(member.key) == list.vault;
}

/// A new vault, of which the server has no version yet: of this device alone, or of it and the recovery member.
OpenedVault create(const std::string& vault, const std::string& name, const VaultSealer& sealer);
OpenedVault create(const std::string& name, const VaultSealer& sealer, const VaultSealer& recovery);
/// The device that asks trusts only a list that whoever answers it signed; so one that is a member already stays one,
/// and the list is signed anew when it is another's.
VaultState add(const JoinAsk& ask, const OpenedVault& vault, const VaultSealer& sealer);
/// Takes another device out. One that is no member is no error.
VaultState drop(const DeviceKey& device, const OpenedVault& vault, const VaultSealer& sealer);
/// Takes this device out.
VaultState leave(const OpenedVault& vault, const VaultSealer& sealer);
/// The vault for these members alone, every entry sealed again under a new key, and signed by `signer`.
VaultState rekey(const OpenedVault& vault, std::vector<VaultMember> members, const VaultSealer& signer);

/// The vault as that key opens it, which has this epoch.
OpenedVault under(const VaultKey& key, int64_t epoch, OpenedVault vault, const VaultSealer& sealer);
/// The vault for these members, who all have its key.
VaultState withMembers(const OpenedVault& vault, std::vector<VaultMember> members, const VaultSealer& signer);
/// Whom the vault is for where a device brings back what it saw, `seen` with that key, and the list is an earlier one.
/// Whoever came in since stays if a member let them in with the same key.
std::vector<VaultMember> membersBack(const OpenedVault& vault, const VaultMembers& seen, const VaultKey& key);

}  // namespace VaultBook

}  // namespace PlimVault
