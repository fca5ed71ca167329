#include "PlimVault/Book/VaultBook.h"

#include <algorithm>
#include <map>
#include <set>

#include "Base/JSON/CarryOver.h"
#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/Seal.h"

/// What lies in the vault.
namespace PlimVault::VaultBook {
namespace {

using Kind = VaultRefusal::Kind;

constexpr size_t digestBytes = 16, longestLine = 16, markBytes = 6;

bool has(const OpenedVault& vault, const std::string& name) {
  return std::ranges::any_of(vault.entries, [&](const VaultEntry& each) { return Base::same(each.name(), name); });
}

/// The vault with another item in the entry of that name. Throws SecretUnknown when there is none.
VaultState withItem(const OpenedVault& vault, const std::string& name, const PlimCore::VaultItem& item,
                    const VaultSealer& sealer) {
  const auto found =
      std::ranges::find_if(vault.entries, [&](const VaultEntry& each) { return Base::same(each.name(), name); });
  if (found == vault.entries.end()) throw PlimCore::SecretUnknown({PlimCore::SecretRef::Kind::named, name});
  VaultState next = vault.state;
  SealedEntry& entry = next.entries[size_t(found - vault.entries.begin())];
  entry = sealed(entry, vault, {item, found->value, found->kept}, vault, sealer);
  return next;
}

}  // namespace

VaultKey key(const VaultMembers& list, const VaultSealer& sealer) {
  const VaultMember* row = list.member(sealer.me());
  if (!row) throw VaultRefusal(Kind::cannotOpen);
  try {
    return sealer.unwrap(row->wrapped.bytes);
  } catch (const System::CryptoError&) {
    throw VaultRefusal(Kind::cannotOpen);
  }
}

OpenedVault open(VaultState state, VaultKey key, const VaultSealer& sealer) {
  OpenedVault vault{std::move(state), std::move(key), {}};
  std::set<std::string_view> boxes;
  for (const SealedEntry& each : vault.state.entries) {
    // No device writes a box twice: the copy would stay as it is when the item changes.
    const bool isNew = boxes.insert(each.box.bytes).second;
    if (!isNew || each.epoch != vault.state.members.epoch) throw VaultRefusal(Kind::cannotOpen);
    try {
      const std::string plain = sealer.open(each.box.bytes, vault.key);
      vault.entries.push_back(Base::fromJSON<VaultEntry>(Base::JSON::parse(plain), inBox));
    } catch (const System::CryptoError&) {
      throw VaultRefusal(Kind::cannotOpen);
    } catch (const Base::JSONError&) {
      throw VaultRefusal(Kind::cannotOpen);
    }
  }
  return vault;
}

std::string digestOf(std::string_view bytes) { return Base::base64(System::sha256(bytes).substr(0, digestBytes)); }

std::string digestOf(const VaultEntry& entry) {
  VaultEntry content = entry;
  content.writings.reset();
  return digestOf(Base::toJSON(content, inBox).encoded());
}

std::vector<VaultWriting> lineOf(const VaultEntry& entry) {
  const std::string content = digestOf(entry);
  std::vector<VaultWriting> line = entry.writings.value_or(std::vector<VaultWriting>());
  if (line.empty() || line.front().content != content) line.insert(line.begin(), {{0, content}, {}});
  return line;
}

bool isLater(const VaultEntry& entry, const VaultEntry& than) {
  const auto contentsOf = [](const VaultEntry& each) {
    std::vector<std::string> contents;
    for (const VaultWriting& writing : lineOf(each)) {
      if (contents.empty() || contents.back() != writing.content) contents.push_back(writing.content);
    }
    return contents;
  };
  const std::vector<std::string> line = contentsOf(entry), other = contentsOf(than);
  // An item can be again what it once was: the rest of the line tells which one is meant.
  for (auto at = line.begin() + 1; at != line.end(); ++at) {
    const auto [its, others] = std::mismatch(at, line.end(), other.begin(), other.end());
    if (others != other.begin() && (others == other.end() || others->empty() || (its != line.end() && its->empty()))) {
      return true;
    }
  }
  return false;
}

SealedEntry sealed(const SealedEntry& before, const OpenedVault& from, VaultEntry entry, const OpenedVault& vault,
                   const VaultSealer& sealer) {
  std::vector<VaultWriting>& line = entry.writings.emplace(
      {VaultWriting{vault.state.version + 1, digestOf(entry), Base::base64(Base::randomBytes(markBytes))}});
  if (before.box.bytes.empty()) {
    return {before.id, vault.state.members.epoch, {sealer.seal(Base::toJSON(entry, inBox).encoded(), vault.key)}};
  }
  const Base::JSON old = Base::JSON::parse(sealer.open(before.box.bytes, from.key));
  const auto known = Base::fromJSON<VaultEntry>(old, inBox);
  for (const VaultWriting& each : lineOf(known)) {
    line.push_back({&from == &vault ? each.count : 0, each.content, each.mark});  // another vault counts otherwise
  }
  if (line.size() > longestLine) {
    line.resize(longestLine);
    line.back() = {};
  }
  const Base::JSON next = Base::carryingOver(Base::toJSON(entry, inBox), Base::toJSON(known, inBox), old);
  return {before.id, vault.state.members.epoch, {sealer.seal(next.encoded(), vault.key)}};
}

void note(VaultState& next, const OpenedVault& vault, const VaultSealer& sealer) {
  const int64_t count = vault.state.version + 1;
  size_t shortest = longestLine + 1, place = 0, entry = 0;
  for (size_t at = 0; at < vault.entries.size(); at++) {
    const std::vector<VaultWriting> line = lineOf(vault.entries[at]);
    const bool isNoted = line.front().count == count;
    if (!isNoted && line.size() >= shortest) continue;
    const auto there = std::ranges::find(next.entries, vault.state.entries[at]);
    if (there == next.entries.end()) continue;
    if (isNoted) return;
    shortest = line.size();
    place = size_t(there - next.entries.begin());
    entry = at;
  }
  if (shortest > longestLine) return;
  next.entries[place] = sealed(next.entries[place], vault, vault.entries[entry], vault, sealer);
}

VaultState keep(const OpenedVault& vault, const std::vector<PlimCore::StoredItem>& items, Base::Date at,
                const VaultSealer& sealer) {
  std::map<std::string, size_t> places;
  for (size_t i = 0; i < vault.entries.size(); i++) places.emplace(Base::nfc(vault.entries[i].name()), i);
  VaultState next = vault.state;
  for (const PlimCore::StoredItem& each : items) {
    const auto [place, isNew] = places.emplace(Base::nfc(each.item.name), next.entries.size());
    if (isNew) next.entries.push_back({.id = sealer.newEntryID()});
    SealedEntry& entry = next.entries[place->second];
    entry = sealed(entry, vault, {each.item, each.value, at}, vault, sealer);
  }
  return next;
}

VaultState describe(const OpenedVault& vault, const PlimCore::VaultItem& item, const VaultSealer& sealer) {
  return withItem(vault, item.name, item, sealer);
}

VaultState rename(const OpenedVault& vault, const std::string& old, const PlimCore::VaultItem& item,
                  const VaultSealer& sealer) {
  VaultState next = withItem(vault, old, item, sealer);
  if (has(vault, item.name)) throw PlimCore::SecretNameTaken(item.name);
  return next;
}

VaultState remove(const OpenedVault& vault, const std::string& name, const VaultSealer& sealer) {
  VaultState next = vault.state;
  next.entries.clear();
  for (size_t i = 0; i < vault.entries.size(); i++) {
    if (!Base::same(vault.entries[i].name(), name)) next.entries.push_back(vault.state.entries[i]);
  }
  if (next != vault.state) note(next, vault, sealer);
  return next;
}

}  // namespace PlimVault::VaultBook
