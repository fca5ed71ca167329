#include "Base/JSON/CarryOver.h"

#include <algorithm>
#include <map>

namespace Base {
namespace {

using Entries = std::map<std::string, const JSON*>;

Entries byID(const JSON::Array& list) {
  Entries entries;
  for (const JSON& each : list) {
    entries.emplace(idOf(each), &each);
  }
  return entries;
}

JSON ofLists(const JSON::Array& fresh, const JSON::Array& known, const JSON::Array& old) {
  const Entries knownByID = byID(known), oldByID = byID(old), freshByID = byID(fresh);
  JSON::Array out;
  for (const JSON& each : fresh) {
    const std::string id = idOf(each);
    const auto before = knownByID.find(id), read = oldByID.find(id);
    const bool isOld = before != knownByID.end() && read != oldByID.end();
    out.push_back(isOld ? carryingOver(each, *before->second, *read->second) : each);
  }
  for (size_t at = 0; at < old.size(); at++) {
    const std::string id = idOf(old[at]);
    const bool hasNone = id == old[at].encoded();  // what one without an id was read as cannot be told
    if (hasNone || knownByID.contains(id) || freshByID.contains(id)) continue;
    out.insert(out.begin() + static_cast<ptrdiff_t>(std::min(at, out.size())), old[at]);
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
