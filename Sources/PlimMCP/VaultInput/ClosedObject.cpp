#include "PlimMCP/VaultInput/ClosedObject.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretRef.h"

namespace PlimMCP {
namespace {

const Base::JSON::Object& objectOf(const Base::JSON& json) {
  if (!json.object()) ClosedObject::refuse();
  return *json.object();
}

}  // namespace

const std::string& saidIn(const Base::JSON& json) {
  if (!json.string() || Base::trimmed(*json.string()).empty()) ClosedObject::refuse();
  return *json.string();
}

ClosedObject::ClosedObject(const Base::JSON& json) : object_(objectOf(json)) {}

void ClosedObject::fields(std::initializer_list<std::string_view> required,
                          std::initializer_list<std::string_view> optional) const {
  const bool isWhole = std::ranges::all_of(required, [&](std::string_view key) { return has(key); });
  const bool isKnown = std::ranges::all_of(object_, [&](const Base::JSON::Object::Member& member) {
    return std::ranges::count(required, member.first) + std::ranges::count(optional, member.first) > 0;
  });
  if (!isWhole || !isKnown) refuse();
}

const Base::JSON& ClosedObject::operator[](std::string_view key) const {
  const Base::JSON* found = object_.find(key);
  if (!found) refuse();
  return *found;
}

const std::string& ClosedObject::text(std::string_view key) const { return saidIn((*this)[key]); }

const std::string& ClosedObject::name(std::string_view key) const {
  const std::string& name = text(key);
  if (!PlimCore::SecretRef::isName(name)) refuse();
  return name;
}

const Base::JSON::Array& ClosedObject::list(std::string_view key) const {
  const Base::JSON& found = (*this)[key];
  if (!found.array()) refuse();
  return *found.array();
}

void ClosedObject::version() const {
  if ((*this)["v"].number() != 1) refuse();
}

}  // namespace PlimMCP
