#include <algorithm>

#include "PlimVault/Book/VaultBook.h"

/// Whom a device believes about who belongs to the vault.
namespace PlimVault::VaultBook {
namespace {

using Kind = VaultRefusal::Kind;

void checkSignature(const VaultMembers& list, const VaultSealer& sealer) {
  if (!sealer.verify(list.signature.bytes, list.signedBytes(), list.signer)) throw VaultRefusal(Kind::badSignature);
}

void checkRow(const VaultMembers& list, const DeviceKey& me) {
  if (!list.member(me)) throw VaultRefusal(Kind::notAMember);
}

/// A later list counts when a member of the earlier one signed it.
void checkAnchor(const VaultMembers& list, const VaultMembers& seen) {
  if (list.vault != seen.vault) throw VaultRefusal(Kind::otherVault);
  if (list.version < seen.version || (list.version == seen.version && list != seen)) {
    throw VaultRefusal(VaultRefusal::Versions{seen.version, list.version});
  }
  if (list.version > seen.version && !seen.member(list.signer)) throw VaultRefusal(Kind::notAMember);
}

void checkAnchor(const VaultMembers& list, const VaultAnchor::AddedBy& adding) {
  if (list.vault != adding.vault) throw VaultRefusal(Kind::otherVault);
  if (list.signer != adding.key) throw VaultRefusal(Kind::notAMember);
}

using Lists = std::vector<const VaultMembers*>;

Lists byVersion(const std::vector<VaultMembers>& history) {
  Lists lists;
  for (const VaultMembers& each : history) lists.push_back(&each);
  std::ranges::stable_sort(lists, {}, &VaultMembers::version);
  return lists;
}

/// Whether each step leads rightly from the one list to the other, by way of any in between. A server that was restored
/// from a backup can have several of one version.
template <class Step>
bool lead(const VaultMembers& seen, const VaultMembers& latest, const std::vector<VaultMembers>& history, Step step) {
  Lists lists = byVersion(history);
  std::erase_if(lists, [&](auto* each) { return each->version <= seen.version || each->version >= latest.version; });
  const auto repeated = std::ranges::unique(lists, [](auto* one, auto* other) { return *one == *other; });
  lists.erase(repeated.begin(), repeated.end());
  lists.push_back(&latest);
  Lists reached = {&seen};
  for (const VaultMembers* each : lists) {
    const auto isAfter = [&](const VaultMembers* before) {
      try {
        return step(*each, *before);
      } catch (const VaultRefusal&) {
        return false;
      }
    };
    if (std::ranges::any_of(reached, isAfter)) reached.push_back(each);
  }
  return reached.back() == &latest;
}

/// Whether a device that means well makes the list of the one before. With the same vault key it leaves all rows as
/// they are and adds one at most. With a new one it names nobody new, but for the device that the recovery code brings
/// in.
bool isPlainStep(const VaultMembers& list, const VaultMembers& before) {
  const size_t count = before.members.size();
  if (list.epoch == before.epoch) {
    return list.members.size() >= count && list.members.size() <= count + 1 &&
           std::ranges::all_of(before.members, [&](const VaultMember& each) {
             const VaultMember* row = list.member(each.key);
             return row && *row == each;
           });
  }
  const auto isNew = [&](const VaultMember& each) {
    const VaultMember* row = before.member(each.key);
    return !row || row->name != each.name;
  };
  const bool isRecovered = vaultID(list.signer) == list.vault;
  return list.epoch > before.epoch && std::ranges::count_if(list.members, isNew) <= (isRecovered ? 1 : 0);
}

}  // namespace

void trust(const VaultMembers& list, const VaultAnchor& anchor, const DeviceKey& me, const VaultSealer& sealer) {
  checkSignature(list, sealer);
  checkRow(list, me);
  if (const auto* seen = std::get_if<VaultAnchor::Seen>(&anchor.value)) return checkAnchor(list, seen->members);
  checkAnchor(list, std::get<VaultAnchor::AddedBy>(anchor.value));
}

void catchUp(const VaultMembers& latest, const VaultMembers& seen, const std::vector<VaultMembers>& history,
             const DeviceKey& me, const VaultSealer& sealer) {
  const auto step = [&](const VaultMembers& list, const VaultMembers& before) {
    trust(list, {VaultAnchor::Seen{before}}, me, sealer);
    return true;
  };
  if (!lead(seen, latest, history, step)) throw VaultRefusal(Kind::notAMember);
}

bool isPlain(const VaultMembers& latest, const VaultMembers& seen, const std::vector<VaultMembers>& history,
             const VaultSealer& sealer) {
  return latest == seen || lead(seen, latest, history, [&](const VaultMembers& list, const VaultMembers& before) {
           if (!isPlainStep(list, before)) return false;
           trust(list, {VaultAnchor::Seen{before}}, sealer.me(), sealer);
           return true;
         });
}

bool isLeftOut(const VaultMembers& latest, const VaultMembers& seen, const std::vector<VaultMembers>& history,
               const VaultSealer& sealer) {
  return !latest.member(sealer.me()) &&
         lead(seen, latest, history, [&](const VaultMembers& list, const VaultMembers& before) {
           checkSignature(list, sealer);
           checkAnchor(list, before);
           return true;
         });
}

void trustRecovered(const VaultMembers& current, const std::vector<VaultMembers>& history,
                    const VaultSealer& recovery) {
  const DeviceKey me = recovery.me();
  const Lists lists = byVersion(history);
  const auto last = std::find_if(lists.rbegin(), lists.rend(), [&](const VaultMembers* each) {
    return each->signer == me && each->vault == current.vault;
  });
  if (last == lists.rend()) throw VaultRefusal(Kind::notAMember);
  trust(**last, {VaultAnchor::AddedBy{me, current.vault}}, me, recovery);
  // Whether each step is plain does not matter: all other devices are out afterwards.
  const VaultMembers* before = *last;
  for (auto each = last.base(); each != lists.end(); before = *each++) {
    trust(**each, {VaultAnchor::Seen{*before}}, me, recovery);
  }
  trust(current, {VaultAnchor::Seen{*before}}, me, recovery);
}

}  // namespace PlimVault::VaultBook
