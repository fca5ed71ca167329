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

/// The vault with another item in the entry of that name. Throws SecretUnknown when there is none.
VaultState withItem(const OpenedVault& vault, const std::string& name, const PlimCore::VaultItem& item,
                    const VaultSealer& sealer) {
  const VaultEntry* found = named(vault, name);
  if (!found) throw PlimCore::SecretUnknown({PlimCore::SecretRef::Kind::named, name});
  VaultState next = vault.state;
  SealedEntry& entry = next.entries[size_t(found - vault.entries.data())];
  entry = sealed(entry, vault, {item, found->value, found->kept}, vault, sealer);
  return next;
}

/// Of the writes that made the entry, up to that version.
void addMarks(std::vector<VaultWriting>& marks, const VaultEntry& entry, int64_t version) {
  for (const auto& all : {entry.writings, entry.gone}) {
    if (!all) continue;
    for (const VaultWriting& each : *all) {
      // A short value could be guessed by its digest.
      if (each.mark && each.count > 0 && each.count <= version) marks.push_back({each.count, {}, each.mark});
    }
  }
}

}  // namespace

std::vector<VaultWriting> marksOf(const OpenedVault& vault) {
  std::vector<VaultWriting> marks;
  for (const VaultEntry& each : vault.entries) addMarks(marks, each, vault.state.version);
  return marks;
}

std::vector<VaultWriting> newest(std::vector<VaultWriting> writes) {
  std::ranges::stable_sort(writes, std::greater(), &VaultWriting::count);
  if (writes.size() > longestLine) writes.resize(longestLine);
  return writes;
}

VaultState noteFirst(VaultState next, const OpenedVault& empty, std::vector<VaultWriting> before,
                     const VaultSealer& sealer) {
  if (!empty.entries.empty() || next.entries.empty() || empty.state.version == 0) return next;
  before.push_back({empty.state.version, {}, Base::base64(Base::randomBytes(markBytes))});
  note(next, open(next, empty.key, sealer), sealer, std::move(before));
  return next;
}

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

const VaultEntry* named(const OpenedVault& vault, std::string_view name) {
  const auto found =
      std::ranges::find_if(vault.entries, [&](const VaultEntry& each) { return Base::same(each.name(), name); });
  return found == vault.entries.end() ? nullptr : &*found;
}

std::string digestOf(std::string_view bytes) { return Base::base64(System::sha256(bytes).substr(0, digestBytes)); }

std::string digestOf(const VaultEntry& entry) {
  VaultEntry content = entry;
  content.writings.reset();
  content.gone.reset();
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
  const bool isSameVault = &from == &vault;  // another one counts otherwise
  const int64_t count = vault.state.version + 1;
  std::vector<VaultWriting>& line =
      entry.writings.emplace({VaultWriting{count, digestOf(entry), Base::base64(Base::randomBytes(markBytes))}});
  if (before.box.bytes.empty()) {
    return {before.id, vault.state.members.epoch, {sealer.seal(Base::toJSON(entry, inBox).encoded(), vault.key)}};
  }
  const Base::JSON old = Base::JSON::parse(sealer.open(before.box.bytes, from.key));
  const auto known = Base::fromJSON<VaultEntry>(old, inBox);
  for (const VaultWriting& each : lineOf(known)) {
    if (isSameVault && each.count == count) continue;  // an earlier step of the same write
    line.push_back({isSameVault ? each.count : 0, each.content, each.mark});
  }
  if (isSameVault && !entry.gone) entry.gone = known.gone;
  if (line.size() > longestLine) {
    line.resize(longestLine);
    line.back() = {};
  }
  const Base::JSON next = Base::carryingOver(Base::toJSON(entry, inBox), Base::toJSON(known, inBox), old);
  return {before.id, vault.state.members.epoch, {sealer.seal(next.encoded(), vault.key)}};
}

void note(VaultState& next, const OpenedVault& vault, const VaultSealer& sealer, std::vector<VaultWriting> gone) {
  const int64_t count = vault.state.version + 1;
  size_t shortest = longestLine + 1, place = 0, found = 0;
  bool isNoted = false;
  for (size_t at = 0; at < vault.entries.size() && !isNoted; at++) {
    const std::vector<VaultWriting> line = lineOf(vault.entries[at]);
    const bool isOfThisWrite = line.front().count == count;
    if (!isOfThisWrite && line.size() >= shortest) continue;
    const auto there = std::ranges::find(next.entries, vault.state.entries[at]);
    if (there == next.entries.end()) continue;
    isNoted = isOfThisWrite;
    shortest = line.size();
    place = size_t(there - next.entries.begin());
    found = at;
  }
  if (shortest > longestLine || (isNoted && gone.empty())) return;
  VaultEntry entry = vault.entries[found];
  if (!gone.empty()) {
    if (entry.gone) gone.insert(gone.end(), entry.gone->begin(), entry.gone->end());
    entry.gone = newest(std::move(gone));
  }
  next.entries[place] = sealed(next.entries[place], vault, std::move(entry), vault, sealer);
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
  if (named(vault, item.name)) throw PlimCore::SecretNameTaken(item.name);
  return next;
}

VaultState remove(const OpenedVault& vault, const std::string& name, const VaultSealer& sealer) {
  VaultState next = vault.state;
  next.entries.clear();
  std::vector<VaultWriting> gone;
  for (size_t i = 0; i < vault.entries.size(); i++) {
    const VaultEntry& entry = vault.entries[i];
    if (Base::same(entry.name(), name)) {
      addMarks(gone, entry, vault.state.version);
    } else {
      next.entries.push_back(vault.state.entries[i]);
    }
  }
  if (next != vault.state) note(next, vault, sealer, std::move(gone));
  return next;
}

}  // namespace PlimVault::VaultBook
