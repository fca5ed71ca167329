#include "PlimVault/Book/VaultMemory.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimVault {
namespace {

constexpr size_t mostReplaced = 40'000;

PlimWords::Phrase whatIsDoubted(const VaultDoubt::About& about) {
  if (about.kind == VaultDoubt::Kind::earlier) {
    return PlimWords::phrase("서버의 금고가 예전 상태로 돌아갔어요. 예전 상태를 쓸지 골라 주세요");
  }
  if (about.kind == VaultDoubt::Kind::strange) {
    return PlimWords::phrase(
        "금고의 기기 목록이 어떤 기기도 하지 않는 방식으로 바뀌었어요. 금고 위치에서 확인해 주세요");
  }
  std::vector<std::string> names;
  for (const VaultMemory::Member& each : about.members) names.push_back(each.name);
  return PlimWords::phrase("금고에서 뺀 기기가 다시 들어와 있어요: %@. 그대로 둘지 골라 주세요",
                           Base::joined(names, ", "));
}

bool isIn(const std::vector<VaultMemory::Member>& members, const DeviceKey& key) {
  return std::ranges::find(members, key, &VaultMemory::Member::key) != members.end();
}

/// How `replaced` holds the digest of what was in a box, and not of the box.
std::string asContent(const std::string& digest) { return "=" + digest; }
bool isContent(const std::string& replaced) { return replaced.starts_with('='); }

std::map<std::string, VaultMemory::Entry> entriesOf(const OpenedVault& vault) {
  std::map<std::string, VaultMemory::Entry> entries;
  for (size_t at = 0; at < vault.entries.size(); at++) {
    const VaultEntry& entry = vault.entries[at];
    const SealedEntry& sealed = vault.state.entries[at];
    const VaultWriting newest = VaultBook::lineOf(entry).front();
    entries[sealed.id] = {entry.name(), VaultBook::digestOf(sealed.box.bytes), newest.content,
                          newest.mark.value_or("")};
  }
  return entries;
}

/// Whether nothing of the other one would be lost: it has its password, note or value, be it as an earlier one, its
/// codes, passkeys and places, and lets agents do no more with it.
bool hasAllOf(const VaultEntry& entry, const VaultEntry& other) {
  const PlimCore::VaultValue its = PlimCore::VaultValue::of(entry.value),
                             others = PlimCore::VaultValue::of(other.value);
  const PlimCore::VaultItem &item = entry.item, &before = other.item;
  const auto isIn = [](const auto& all, const auto& each) { return std::ranges::find(all, each) != all.end(); };
  return (its.main == others.main || isIn(its.previous, others.main)) &&
         (!others.oneTime || its.oneTime == others.oneTime) &&
         std::ranges::all_of(others.keys, [&](const auto& each) { return isIn(its.keys, each); }) &&
         std::ranges::all_of(before.places, [&](const auto& each) { return isIn(item.places, each); }) &&
         (item.kind == before.kind || its.named > others.named) && item.agents >= before.agents &&
         item.hold <= before.hold && item.plain <= before.plain;
}

bool haveOneOrigin(const VaultEntry& entry, const VaultEntry& other) {
  const std::vector<VaultWriting> its = VaultBook::lineOf(entry), others = VaultBook::lineOf(other);
  return std::ranges::any_of(its, [&](const VaultWriting& each) {
    return !each.content.empty() && std::ranges::find(others, each.content, &VaultWriting::content) != others.end();
  });
}

/// Something is missing, new or another one, and the server counts no more writes than before, or has an entry that
/// came about in the place of what this device saw.
bool isTurnedBack(const OpenedVault& vault, const VaultMemory& memory,
                  const std::map<std::string, VaultMemory::Entry>& now) {
  const auto isAsIn = [](const auto& all, const auto& each) {
    const auto its = all.find(each.first);
    // Another build can write the same down otherwise.
    return its != all.end() && (its->second.box == each.second.box || its->second.plain == each.second.plain);
  };
  if (!memory.version || (vault.entries.size() == memory.entries.size() &&
                          std::ranges::all_of(memory.entries, [&](const auto& each) { return isAsIn(now, each); }))) {
    return false;
  }
  if (vault.state.version <= *memory.version) return true;
  // What each entry was when this device looked, as the entry tells it, is what the device saw then.
  for (size_t at = 0; at < vault.entries.size(); at++) {
    const std::vector<VaultWriting> line = VaultBook::lineOf(vault.entries[at]);
    const auto then =
        std::ranges::find_if(line, [&](const VaultWriting& each) { return each.count <= *memory.version; });
    if (then == line.end() || then->count == 0) continue;
    const auto seen = memory.entries.find(vault.state.entries[at].id);
    if (seen == memory.entries.end() || seen->second.plain != then->content) return true;
    if (seen->second.mark && then->mark && seen->second.mark != then->mark) return true;
  }
  // The write that this device saw last was another one, of which nothing else is left.
  const auto isUnseen = [&](const VaultWriting& each) {
    return each.count == *memory.version && std::ranges::none_of(memory.entries, [&](const auto& seen) {
             return !seen.second.mark || seen.second.mark == each.mark;
           });
  };
  return !memory.entries.empty() && std::ranges::any_of(vault.entries, [&](const VaultEntry& each) {
    return each.gone && std::ranges::any_of(*each.gone, isUnseen);
  });
}

/// Whether the device saw the box go, or what is in it.
bool hasGone(const std::set<std::string>& replaced, const SealedEntry& box, const std::string& content) {
  return replaced.contains(VaultBook::digestOf(box.box.bytes)) || replaced.contains(asContent(content));
}

/// Whether the entry went back, for all that this device can tell without what it saw: it is neither that, nor came
/// from it, nor new.
bool isOlder(const SealedEntry& box, const VaultEntry& entry, const VaultMemory& memory,
             const std::set<std::string>& replaced) {
  const std::vector<VaultWriting> line = VaultBook::lineOf(entry);
  const std::string& plain = line.front().content;
  const auto seen = memory.entries.find(box.id);
  if (seen != memory.entries.end() && seen->second.plain == plain) return false;
  if (hasGone(replaced, box, plain)) return true;
  return seen != memory.entries.end() &&
         std::ranges::find(line, seen->second.plain, &VaultWriting::content) == line.end();
}

/// Brings what a device saw last into a vault that went back.
class Returning {
 public:
  Returning(const OpenedVault& last, OpenedVault vault, const VaultMemory& memory, const VaultSealer& sealer)
      : last_(last), shown_(vault), memory_(memory), sealer_(sealer), vault_(std::move(vault)) {}

  OpenedVault run() {
    dropOld();
    for (size_t at = 0; at < vault_.entries.size(); at++) {
      names_.insert(vault_.entries[at].name());
      for (const VaultWriting& writing : VaultBook::lineOf(vault_.entries[at])) later_.emplace(writing.content, at);
    }
    for (const VaultEntry& each : last_.entries) names_.insert(each.name());
    for (size_t at = 0; at < last_.entries.size(); at++) bring(last_.state.entries[at], last_.entries[at]);
    if (vault_.state != shown_.state) note();
    return std::move(vault_);
  }

 private:
  /// What this device's entries came from, or saw go.
  void dropOld() {
    const std::set<std::string> replaced(memory_.replaced.begin(), memory_.replaced.end());
    std::map<std::string, const VaultEntry*> mine;
    std::set<std::string> before;  // all that mine came from
    for (size_t at = 0; at < last_.entries.size(); at++) {
      mine[last_.state.entries[at].id] = &last_.entries[at];
      const std::vector<VaultWriting> line = VaultBook::lineOf(last_.entries[at]);
      for (auto each = line.begin() + 1; each != line.end(); ++each) before.insert(each->content);
    }
    const auto isOld = [&](const SealedEntry& box, const VaultEntry& there) {
      const std::string digest = VaultBook::digestOf(there);
      const bool went = hasGone(replaced, box, digest);
      const auto its = mine.find(box.id);
      if (its == mine.end()) return went || before.contains(digest);
      if (digest == VaultBook::digestOf(*its->second))
        return false;  // its own writes tell other devices what came when
      return !VaultBook::isLater(there, *its->second) && (went || VaultBook::isLater(*its->second, there));
    };
    std::vector<SealedEntry>& boxes = vault_.state.entries;
    for (size_t at = boxes.size(); at-- > 0;) {
      if (!isOld(boxes[at], vault_.entries[at])) continue;
      boxes.erase(boxes.begin() + ptrdiff_t(at));
      vault_.entries.erase(vault_.entries.begin() + ptrdiff_t(at));
    }
  }

  void bring(SealedEntry box, VaultEntry entry) {
    entry.gone.reset();  // it tells of other writes
    std::vector<SealedEntry>& boxes = vault_.state.entries;
    const std::optional<size_t> place = placeOf(box, entry);
    VaultEntry* there = place ? &vault_.entries[*place] : nullptr;
    if (isThere(entry, there)) return;
    if (there && hasAllOf(entry, *there)) {
      entry.item.name = there->name();
      box.id = boxes[*place].id;
      boxes[*place] = VaultBook::sealed(box, last_, entry, shown_, sealer_);
      *there = std::move(entry);
      return;
    }
    if (std::ranges::find(vault_.entries, entry.name(), &VaultEntry::name) != vault_.entries.end()) {
      const std::string name = entry.name();
      for (int number = 2; !names_.insert(entry.item.name).second; number++) {
        entry.item.name = name + "-" + std::to_string(number);
      }
    }
    if (there) box.id = sealer_.newEntryID();
    boxes.push_back(VaultBook::sealed(box, last_, entry, shown_, sealer_));
    vault_.entries.push_back(std::move(entry));
  }

  /// What it came from, which lies under another id where somebody brought that back beside something else, or what has
  /// its id now.
  std::optional<size_t> placeOf(const SealedEntry& box, const VaultEntry& entry) const {
    const auto from = std::ranges::find_if(vault_.entries, [&](const VaultEntry& each) {
      return VaultBook::isLater(entry, each) && hasAllOf(entry, each);
    });
    if (from != vault_.entries.end()) return size_t(from - vault_.entries.begin());
    const auto its = std::ranges::find(vault_.state.entries, box.id, &SealedEntry::id);
    return its == vault_.state.entries.end() ? std::nullopt : std::optional(size_t(its - vault_.state.entries.begin()));
  }

  /// Whether nothing of the entry is missing; `there` lies in its place.
  bool isThere(const VaultEntry& entry, const VaultEntry* there) const {
    const std::string digest = VaultBook::digestOf(entry);
    const auto [first, end] = later_.equal_range(digest);
    const auto hasIt = [&](const auto& each) {
      const VaultEntry& other = vault_.entries[each.second];
      return VaultBook::digestOf(other) == digest || VaultBook::isLater(other, entry);
    };
    const auto isKept = [&](const VaultEntry& each) {
      // More places may be those that somebody took away.
      return each.item.places.size() <= entry.item.places.size() && hasAllOf(each, entry);
    };
    // Somebody brought it back beside something else, under another name than it had got since.
    const auto isBrother = [&](const VaultEntry& each) { return isKept(each) && haveOneOrigin(each, entry); };
    return std::any_of(first, end, hasIt) || (there && isKept(*there)) ||
           std::ranges::any_of(vault_.entries, isBrother);
  }

  /// What the writes of entries left that went, or in whose place another one came, tells other devices what came when.
  void note() {
    vault_ = VaultBook::open(std::move(vault_.state), vault_.key, sealer_);
    std::vector<VaultWriting> gone = shown_.entries.empty() ? memory_.writes : VaultBook::marksOf(shown_);
    std::erase_if(gone, [&](const VaultWriting& each) { return each.count > shown_.state.version; });
    const std::vector<VaultWriting> kept = VaultBook::marksOf(vault_);
    std::erase_if(gone, [&](const VaultWriting& each) { return std::ranges::find(kept, each) != kept.end(); });
    VaultState next = vault_.state;
    VaultBook::note(next, vault_, sealer_, std::move(gone));
    vault_ = VaultBook::open(std::move(next), vault_.key, sealer_);
  }

  const OpenedVault& last_;
  const OpenedVault shown_;
  const VaultMemory& memory_;
  const VaultSealer& sealer_;
  OpenedVault vault_;
  std::set<std::string> names_;               // that are taken
  std::multimap<std::string, size_t> later_;  // entries that were there, by all that they came from
};

}  // namespace

BASE_FIELDS(VaultMemory::Entry) {
  field("name", it.name);
  field("box", it.box);
  field("plain", it.plain);
  field("mark", it.mark);
}

BASE_FIELDS(VaultMemory::Member) {
  field("key", it.key);
  field("name", it.name);
}

BASE_FIELDS(VaultMemory) {
  field("version", it.version);
  field("entries", it.entries);
  field("replaced", it.replaced);
  field("gone", it.gone);
  field("writes", it.writes, Base::mayBeMissing);
}

VaultDoubt::VaultDoubt(About about) : SpokenError(whatIsDoubted(about)), about(std::move(about)) {}

std::optional<VaultDoubt::About> VaultBook::doubt(const OpenedVault& vault, const VaultMemory& memory,
                                                  const VaultMembers& seen, std::optional<VaultDoubt::Kind> list) {
  const std::map<std::string, VaultMemory::Entry> now = entriesOf(vault);
  const std::set<std::string> replaced(memory.replaced.begin(), memory.replaced.end());
  // Not those of `now`: a server can show two boxes under one id.
  const auto isReplaced = [&](const SealedEntry& each) { return replaced.contains(digestOf(each.box.bytes)); };
  if (list == VaultDoubt::Kind::earlier || std::ranges::any_of(vault.state.entries, isReplaced) ||
      isTurnedBack(vault, memory, now)) {
    VaultDoubt::About about{.kind = VaultDoubt::Kind::earlier, .older = {}, .lost = {}, .members = {}};
    for (size_t at = 0; at < vault.entries.size(); at++) {
      const VaultEntry& entry = vault.entries[at];
      if (isOlder(vault.state.entries[at], entry, memory, replaced)) about.older.push_back(entry.name());
    }
    for (const auto& [id, entry] : memory.entries) {
      if (!now.contains(id)) about.lost.push_back(entry.name);
    }
    std::ranges::sort(about.older);
    std::ranges::sort(about.lost);
    return about;
  }
  const bool isStrange = list == VaultDoubt::Kind::strange;
  VaultDoubt::About about{.kind = isStrange ? VaultDoubt::Kind::strange : VaultDoubt::Kind::returned,
                          .older = {},
                          .lost = {},
                          .members = {}};
  for (const VaultMember& each : vault.state.members.members) {
    if (isIn(memory.gone, each.key) || (isStrange && !seen.member(each.key))) {
      about.members.push_back({each.key, each.name});
    }
  }
  return about.members.empty() && !isStrange ? std::nullopt : std::optional(about);
}

VaultMemory VaultBook::accepting(const VaultMemory& memory, const OpenedVault& vault, const VaultMembers& before,
                                 bool isListDoubted) {
  VaultMemory known = memory;
  known.entries.clear();  // they went with the server's disk: another device may bring them back
  VaultMemory next = remembering(std::move(known), vault, before);
  if (!isListDoubted) return next;
  next.gone = memory.gone;
  for (const VaultMember& each : vault.state.members.members) {
    if (!before.member(each.key) && !isIn(next.gone, each.key)) next.gone.push_back({each.key, each.name});
  }
  return next;
}

bool VaultBook::isRemembered(const OpenedVault& last, const VaultMemory& memory) {
  // An older build noted no marks.
  return std::ranges::equal(entriesOf(last), memory.entries, [](const auto& one, const auto& other) {
    return one.first == other.first && one.second.box == other.second.box;
  });
}

OpenedVault VaultBook::bringingBack(const OpenedVault& last, OpenedVault vault, const VaultMemory& memory,
                                    const VaultSealer& sealer) {
  return Returning(last, std::move(vault), memory, sealer).run();
}

VaultMemory VaultBook::leaving(VaultMemory memory) {
  std::erase_if(memory.replaced, isContent);  // by which a short value could be guessed
  for (const auto& [id, entry] : memory.entries) memory.replaced.push_back(entry.box);
  memory.entries.clear();
  memory.version.reset();
  return memory;
}

VaultMemory VaultBook::remembering(VaultMemory memory, const OpenedVault& vault, const VaultMembers& before) {
  std::map<std::string, VaultMemory::Entry> now = entriesOf(vault);
  for (const auto& [id, entry] : memory.entries) {
    const auto its = now.find(id);
    if (its == now.end() || its->second.box != entry.box) memory.replaced.push_back(entry.box);
    if (its == now.end() || its->second.plain != entry.plain) memory.replaced.push_back(asContent(entry.plain));
  }
  std::set<std::string> there;
  for (const auto& [id, entry] : now) there.insert({entry.box, asContent(entry.plain)});
  std::erase_if(memory.replaced, [&](const std::string& each) { return there.contains(each); });
  if (memory.replaced.size() > mostReplaced) {
    memory.replaced.erase(memory.replaced.begin(), memory.replaced.end() - mostReplaced);
  }
  memory.entries = std::move(now);
  memory.version = vault.state.version;
  if (!vault.entries.empty()) memory.writes = newest(marksOf(vault));

  const VaultMembers& list = vault.state.members;
  for (const VaultMember& each : before.members) {
    if (!list.member(each.key) && !isIn(memory.gone, each.key)) memory.gone.push_back({each.key, each.name});
  }
  return memory;
}

bool VaultBook::isEarlier(const VaultMembers& list, const VaultMembers& seen, const VaultMemory& memory,
                          const VaultSealer& sealer) {
  return list.vault == seen.vault && list != seen && list.version <= seen.version && list.member(sealer.me()) &&
         (seen.member(list.signer) || isIn(memory.gone, list.signer)) &&
         sealer.verify(list.signature.bytes, list.signedBytes(), list.signer);
}

}  // namespace PlimVault
