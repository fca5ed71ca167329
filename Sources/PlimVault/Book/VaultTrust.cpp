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

/// One list for each version between the two.
Lists between(const VaultMembers& seen, const VaultMembers& latest, const std::vector<VaultMembers>& history) {
  Lists lists = byVersion(history);
  std::erase_if(lists, [&](auto* each) { return each->version <= seen.version || each->version >= latest.version; });
  const auto repeated = std::ranges::unique(lists, {}, &VaultMembers::version);
  lists.erase(repeated.begin(), repeated.end());
  return lists;
}

/// Checks each list after the one before it, and the latest after the last of them.
template <class Check>
void follow(const VaultMembers& latest, const VaultMembers* anchor, const Lists& lists, Check check) {
  for (const VaultMembers* each : lists) {
    check(*each, *anchor);
    anchor = each;
  }
  check(latest, *anchor);
}

auto trusting(const DeviceKey& me, const VaultSealer& sealer) {
  return
      [&](const VaultMembers& list, const VaultMembers& seen) { trust(list, {VaultAnchor::Seen{seen}}, me, sealer); };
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
  follow(latest, &seen, between(seen, latest, history), trusting(me, sealer));
}

bool isLeftOut(const VaultMembers& latest, const VaultMembers& seen, const std::vector<VaultMembers>& history,
               const VaultSealer& sealer) {
  if (latest.member(sealer.me())) return false;
  try {
    follow(latest, &seen, between(seen, latest, history), [&](const VaultMembers& list, const VaultMembers& before) {
      checkSignature(list, sealer);
      checkAnchor(list, before);
    });
    return true;
  } catch (const VaultRefusal&) {
    return false;
  }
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
  follow(current, *last, Lists(last.base(), lists.end()), trusting(me, recovery));
}

}  // namespace PlimVault::VaultBook
