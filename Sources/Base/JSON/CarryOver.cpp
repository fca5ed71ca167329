#include "Base/JSON/CarryOver.h"

#include <algorithm>
#include <map>

namespace Base {
namespace {

/// How far an entry may have been read as `known`: the members that both have alike.
size_t agreeing(const JSON& known, const JSON& old) {
  if (!known.object() || !old.object()) return known == old;
  return static_cast<size_t>(std::ranges::count_if(*known.object(), [&](const auto& member) {
    const JSON* its = old[member.first];
    return its && *its == member.second;
  }));
}

/// An entry of the old list, and what it was read as; null when this build cannot read it.
struct Entry {
  const JSON* old;
  const JSON* known = nullptr;
};
using Entries = std::multimap<std::string, Entry>;

/// By id. One that cannot be read may have that of another one.
Entries entriesOf(const JSON::Array& known, const JSON::Array& old) {
  Entries entries;
  for (const JSON& each : old) entries.emplace(idOf(each), Entry{&each});
  for (const JSON& each : known) {
    const auto [first, end] = entries.equal_range(idOf(each));
    Entry* its = nullptr;
    for (auto at = first; at != end; at++) {
      Entry& entry = at->second;
      if (!entry.known && (!its || agreeing(each, *entry.old) > agreeing(each, *its->old))) its = &entry;
    }
    if (its) its->known = &each;
  }
  return entries;
}

JSON ofLists(const JSON::Array& fresh, const JSON::Array& known, const JSON::Array& old) {
  const Entries entries = entriesOf(known, old);
  JSON::Array out;
  for (const JSON& each : fresh) {
    const auto [first, end] = entries.equal_range(idOf(each));
    const auto before = std::find_if(first, end, [](const auto& entry) { return entry.second.known; });
    out.push_back(before == end ? each : carryingOver(each, *before->second.known, *before->second.old));
  }
  for (size_t at = 0; at < old.size(); at++) {
    const std::string id = idOf(old[at]);
    if (id == old[at].encoded()) continue;  // what one without an id was read as cannot be told
    const auto [first, end] = entries.equal_range(id);
    const auto its = std::find_if(first, end, [&](const auto& entry) { return entry.second.old == &old[at]; });
    if (!its->second.known) out.insert(out.begin() + static_cast<ptrdiff_t>(std::min(at, out.size())), old[at]);
  }
  return out;
}

JSON ofObjects(const JSON::Object& fresh, const JSON::Object& known, const JSON::Object& old) {
  JSON::Object out = fresh;
  for (const auto& [key, value] : old) {
    const JSON *now = fresh.find(key), *before = known.find(key);
    if (now && before) {
      out[key] = carryingOver(*now, *before, value);
    } else if (!now && !before) {
      out[key] = value;
    }
  }
  return out;
}

}  // namespace

std::string idOf(const JSON& entry) {
  for (const char* key : {"id", "key", "name", "at"}) {
    if (const JSON* id = entry[key]) return key + id->encoded();
  }
  return entry.encoded();
}

JSON carryingOver(const JSON& fresh, const JSON& known, const JSON& old) {
  if (fresh == old) return fresh;
  if (fresh.array() && known.array() && old.array()) return ofLists(*fresh.array(), *known.array(), *old.array());
  if (fresh.object() && known.object() && old.object())
    return ofObjects(*fresh.object(), *known.object(), *old.object());
  return fresh;
}

}  // namespace Base
