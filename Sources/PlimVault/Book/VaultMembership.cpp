#include <algorithm>

#include "Base/Text/Coding.h"
#include "PlimVault/Book/VaultBook.h"

/// Who belongs to the vault.
namespace PlimVault::VaultBook {
namespace {

using Kind = VaultRefusal::Kind;
using Undroppable = VaultRefusal::Undroppable;

VaultMembers signed_(VaultMembers list, const VaultSealer& sealer) {
  list.signer = sealer.me();
  list.signature = {sealer.sign(list.signedBytes())};
  return list;
}

VaultMember wrappedFor(const DeviceKey& device, const std::string& name, const VaultKey& key,
                       const VaultSealer& sealer) {
  return {device, name, {sealer.wrap(key, device)}};
}

/// A new list after the one in force.
VaultMembers after(const VaultMembers& list, std::vector<VaultMember> members, int64_t epoch,
                   const VaultSealer& sealer) {
  return signed_({.vault = list.vault, .version = list.version + 1, .epoch = epoch, .members = std::move(members)},
                 sealer);
}

std::vector<VaultMember> without(const VaultMembers& list, const DeviceKey& device) {
  std::vector<VaultMember> rest = list.members;
  std::erase_if(rest, [&](const VaultMember& each) { return each.key == device; });
  return rest;
}

}  // namespace

std::string vaultID(const DeviceKey& recovery) {
  const std::string& point = recovery.signing.bytes;  // its first byte is the same in all
  return point.empty() ? "" : Base::hex(std::string_view(point).substr(1, 16));
}

OpenedVault create(const std::string& vault, const std::string& name, const VaultSealer& sealer) {
  const VaultKey key = sealer.newVaultKey();
  const VaultMembers list{
      .vault = vault, .version = 1, .epoch = 1, .members = {wrappedFor(sealer.me(), name, key, sealer)}};
  return {{.members = signed_(list, sealer)}, key, {}};
}

OpenedVault create(const std::string& name, const VaultSealer& sealer, const VaultSealer& recovery) {
  const DeviceKey code = recovery.me();
  OpenedVault vault = create(vaultID(code), name, sealer);
  VaultMembers& list = vault.state.members;
  list.members.push_back(wrappedFor(code, std::string(recoveryName), vault.key, sealer));
  list = signed_(list, recovery);
  return vault;
}

VaultState add(const JoinAsk& ask, const OpenedVault& vault, const VaultSealer& sealer) {
  const VaultMembers& list = vault.state.members;
  std::vector<VaultMember> members = list.members;
  if (!list.member(ask.key)) {
    if (members.size() >= VaultMembers::maxMembers) throw VaultRefusal(Kind::tooManyMembers);
    members.push_back(wrappedFor(ask.key, ask.name, vault.key, sealer));
  } else if (list.signer == sealer.me()) {
    return vault.state;
  }
  VaultState next = vault.state;
  next.members = after(list, std::move(members), list.epoch, sealer);
  note(next, vault, sealer);
  return next;
}

VaultState drop(const DeviceKey& device, const OpenedVault& vault, const VaultSealer& sealer) {
  const VaultMembers& list = vault.state.members;
  const VaultMember* row = list.member(device);
  if (!row) return vault.state;
  if (device == sealer.me()) throw VaultRefusal(Undroppable::thisDevice);
  if (isRecovery(*row, list)) throw VaultRefusal(Undroppable::recovery);
  return rekey(vault, without(list, device), sealer);
}

VaultState leave(const OpenedVault& vault, const VaultSealer& sealer) {
  const VaultMembers& list = vault.state.members;
  if (!list.member(sealer.me())) throw VaultRefusal(Kind::notAMember);
  std::vector<VaultMember> rest = without(list, sealer.me());
  if (std::ranges::all_of(rest, [&](const VaultMember& each) { return isRecovery(each, list); })) {
    throw VaultRefusal(Undroppable::lastDevice);
  }
  return rekey(vault, std::move(rest), sealer);
}

OpenedVault under(const VaultKey& key, int64_t epoch, OpenedVault vault, const VaultSealer& sealer) {
  for (SealedEntry& each : vault.state.entries) {
    // The bytes stay as they are: a newer version may have written more into them than this one reads.
    each = {each.id, epoch, {sealer.seal(sealer.open(each.box.bytes, vault.key), key)}};
  }
  vault.state.members.epoch = epoch;
  vault.key = key;
  return vault;
}

VaultState rekey(const OpenedVault& vault, std::vector<VaultMember> members, const VaultSealer& signer) {
  const VaultKey key = signer.newVaultKey();
  for (VaultMember& each : members) each = wrappedFor(each.key, each.name, key, signer);
  return withMembers(under(key, vault.state.members.epoch + 1, vault, signer), std::move(members), signer);
}

VaultState withMembers(const OpenedVault& vault, std::vector<VaultMember> members, const VaultSealer& signer) {
  VaultState next = vault.state;
  next.members = after(vault.state.members, std::move(members), vault.state.members.epoch, signer);
  note(next, vault, signer);
  return next;
}

std::vector<VaultMember> membersBack(const OpenedVault& vault, const VaultMembers& seen, const VaultKey& key) {
  const VaultMembers& list = vault.state.members;
  std::vector<VaultMember> members = list.epoch < seen.epoch || vault.key == key ? seen.members : list.members;
  std::erase_if(members, [&](const VaultMember& each) { return !seen.member(each.key); });
  if (vault.key != key || !seen.member(list.signer)) return members;
  for (const VaultMember& each : list.members) {
    if (!seen.member(each.key) && members.size() < VaultMembers::maxMembers) members.push_back(each);
  }
  return members;
}

}  // namespace PlimVault::VaultBook
